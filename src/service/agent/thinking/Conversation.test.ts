import { expect, test } from 'vitest';
import type { Conversations } from '../../storage/Conversations';
import { Conversation } from './Conversation';
import type { Message } from './messages';

/** Stores messages in memory, with the only methods that a conversation calls. */
function memory(): Conversations {
  const messages: Message[] = [];
  const add = (_chat: string, message: Message) => void messages.push(message);
  return { of: () => messages, add } as unknown as Conversations;
}

const SETTINGS = { address: '', model: '', context: 32_000 };

test('the model is told that the beginning of a long conversation is left out', () => {
  const conversation = new Conversation(memory(), 'chat', [], SETTINGS);
  const prompts = ['One', 'Two'].map((question) => {
    conversation.add({ role: 'user', content: question });
    conversation.add({ role: 'assistant', content: 'x'.repeat(30_000) });
    return JSON.stringify(conversation.requestMessages('Be brief.')[0]);
  });
  expect(prompts).toEqual([expect.not.stringContaining('left out'), expect.stringContaining('left out')]);
});

test('after a task of many steps, the model still knows the task', () => {
  const conversation = new Conversation(memory(), 'chat', [], SETTINGS);
  conversation.add({ role: 'user', content: 'Compare all specifications.' });
  for (let step = 0; step < 100; step++) {
    const look = { id: `${step}`, type: 'function', function: { name: 'look', arguments: '{}' } } as const;
    conversation.add({ role: 'assistant', content: 'The next one.', tool_calls: [look] });
    conversation.add({ role: 'tool', tool_call_id: look.id, content: `Specification ${step} `.repeat(50) });
  }
  conversation.add({ role: 'user', content: 'Go on' });
  const sent = conversation.requestMessages('');
  expect(sent[1]).toEqual({ role: 'user', content: 'Compare all specifications.' });
  expect(JSON.stringify(sent)).toContain('Specification 99');
  expect(JSON.stringify(sent)).not.toContain('Specification 0');
});

test('of too many images, half are left out, and the model is told so', () => {
  const conversation = new Conversation(memory(), 'chat', [], SETTINGS);
  conversation.show('look a', ['1', '2', '3']);
  conversation.show('look b', ['4', '5']);
  const shown = () => JSON.stringify(conversation.requestMessages('').at(-1));
  expect(shown()).toMatch(/look a.*1.*2.*3.*look b.*4.*5/);
  expect(shown()).not.toContain('left out');
  conversation.shrink();
  expect(shown()).toMatch(/look a.*3.*The other 2 images are left out/);
  expect(shown()).not.toContain('look b');
});

test('adapts the length of requests to the server’s token count', () => {
  const conversation = new Conversation(memory(), 'chat', [], SETTINGS);
  const add = (message: Message) => conversation.add(message);
  add({ role: 'user', content: 'Add up all areas.' });
  for (const id of ['a', 'b', 'c']) {
    const look = { id, type: 'function', function: { name: 'look', arguments: '{}' } } as const;
    add({ role: 'assistant', content: '', tool_calls: [look] });
    add({ role: 'tool', tool_call_id: id, content: '12.5,'.repeat(3000) });
  }
  const sent = () => JSON.stringify(conversation.requestMessages('')).length;
  const uncut = () => ['a', 'b', 'c'].filter((id) => conversation.isUncut(id));

  // Each digit may be a token, so even two characters per token aren't certain.
  const first = sent();
  expect(first).toBeLessThan(41_000);
  expect(uncut()).toEqual(['b', 'c']);
  conversation.learn(2_000 + first / 1.4);
  expect(sent()).toBeLessThan(30_000);
  expect(uncut()).toEqual(['c']);

  conversation.learn(2_000 + sent() / 4);
  expect(sent()).toBeGreaterThan(45_000);
  expect(uncut()).toEqual(['a', 'b', 'c']);
});
