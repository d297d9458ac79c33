import { expect, test } from 'vitest';
import { remedyFor } from './ModelFailure';

test.each([
  ['the request exceeds the available context size, try increasing it', 'less'],
  ['Input length 40000 exceeds the maximum allowed token size 32768', 'less'],
  ['prompt is too long: 210000 tokens > 200000 maximum', 'less'],
  ['maximum prompt length is 131072 but the request contains 150000 tokens', 'less'],
  ['Please reduce the length of the messages.', 'less'],
  ['This model does not support image input', 'no pictures'],
  ['messages[3].content must be a string', 'no pictures'],
  ['The model “thinker” does not exist', undefined],
  ['This model does not support tools', undefined],
])('finds the remedy for “%s”', (reason, remedy) => {
  expect(remedyFor(reason)?.with).toBe(remedy);
});
