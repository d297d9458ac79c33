import { expect, test } from 'vitest';
import type { RunStep } from '../../client/runTypes';
import { says, tool } from '../gallery/sampleSteps';
import { groupTranscriptItems } from './stepItems';

const call = () => tool('shell_call', 'ls');
const thought: RunStep = { type: 'reasoning', id: 'r', text: 'Hm.', streaming: false };
const kindsOf = (steps: readonly RunStep[]) => groupTranscriptItems(steps).map((item) => item.kind);

test.each<[string, readonly RunStep[], readonly string[]]>([
  ['reasoning does not separate calls', [call(), thought, call()], ['group']],
  ['calls without a row do not either', [call(), tool('wait_subagents', null), call()], ['group']],
  ['blank narration does, although it has no row', [call(), says(' '), call()], ['call', 'call']],
  [
    'a message to a peer has its own row',
    [call(), tool('message_peer', null), call()],
    ['call', 'call', 'call'],
  ],
  ['a question is shown as a card, not as a call', [tool('ask_user', null), says('Yes.')], ['narration']],
])('%s', (_name, steps, kinds) => {
  expect(kindsOf(steps)).toEqual(kinds);
});

test('a group keeps its key while it grows, and its object while it does not change', () => {
  const first = call();
  const second = call();
  const third = call();
  const two = groupTranscriptItems([first, second]);
  const [same] = groupTranscriptItems([first, second, says('Done.')], two);
  expect(same).toBe(two[0]);
  const [grown] = groupTranscriptItems([first, second, third], two);
  expect(grown?.key).toBe(two[0]?.key);
  expect(grown).toMatchObject({ steps: [first, second, third] });
});
