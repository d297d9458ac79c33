import { expect, test } from 'vitest';
import { fitting, type Message, wellFormed } from './messages';

const user = (content: string): Message => ({ role: 'user', content });
const result = (id: string, content = 'found'): Message => ({ role: 'tool', tool_call_id: id, content });
const callingTool = (name: string, ...ids: readonly string[]): Message => ({
  role: 'assistant',
  content: '',
  tool_calls: ids.map((id) => ({ id, type: 'function', function: { name, arguments: '{}' } })),
});
const calling = (...ids: readonly string[]): Message => callingTool('read_file', ...ids);

test('each call has a result in the right order, and consecutive user messages are joined', () => {
  const stopped = [user('Look'), calling('a', 'b', 'c'), result('c'), result('a'), user('No,'), user('wait')];
  expect(wellFormed(stopped)).toEqual([
    user('Look'),
    calling('a', 'b', 'c'),
    result('a'),
    result('b', 'Interrupted before there was a result.'),
    result('c'),
    user('No,\n\nwait'),
  ]);
});

test('no missing or shortened result invites the model to repeat a command', () => {
  const [, cut, , , missing] = [
    ...fitting(
      [callingTool('run_command', 'a'), result('a', `${'sent '.repeat(900)}Failed`), user('All?')],
      900,
    ),
    ...wellFormed([callingTool('run_command', 'b')]),
  ];
  expect(cut?.content).toMatch(/^sent .*carried out, so don’t repeat it.*Failed$/);
  expect(missing?.content).toMatch(/^Interrupted/);
  const [, look] = fitting([calling('a'), result('a', 'D-01;'.repeat(900)), user('All?')], 900);
  expect(look?.content).toContain('repeat the call to read it all');
});

test('the oldest messages are dropped first, and the question never', () => {
  const long = 'x'.repeat(4000);
  const all = [user('One'), calling('a'), result('a', long), user('Two'), calling('b'), result('b', long)];
  const kept = (room: number) => fitting(all, room).map(({ content }) => content.length);
  expect(kept(9000)).toEqual([3, 0, 4000, 3, 0, 4000]);
  const [, , earlier, , , newest] = kept(5000);
  expect(earlier).toBeLessThan(400);
  expect(newest).toBe(4000);
  expect(kept(4200)).toEqual([3, 3, 0, 4000]);
  const [question, , cut] = kept(2000);
  expect(question).toBe(3);
  expect(cut).toBeGreaterThan(900);
  expect(cut).toBeLessThan(1100);
});

test('of a message that is too long for the model, both ends are kept', () => {
  const [{ content } = user('')] = fitting([user(`Sum up:${'x'.repeat(9000)}Thanks.`)], 2000);
  expect(content).toMatch(/^Sum up:x+\n\n\(\d+ characters are left out here.*\n\nx+Thanks\.$/);
  expect(content.length).toBeGreaterThan(1900);
  expect(content.length).toBeLessThanOrEqual(2000);
});

test('the user can still refer to a long text of an earlier message', () => {
  const [text, , question] = fitting(
    [user(`Sum up: ${'x'.repeat(9000)}`), { role: 'assistant', content: 'An x.' }, user('Shorter')],
    8000,
  );
  expect(text?.content).toMatch(/^Sum up: x+.*left out here.*If the user asks/s);
  expect(text?.content.length).toBeGreaterThan(7000);
  expect(question).toEqual(user('Shorter'));
});
