import { expect, test } from 'vitest';
import { textBlocks } from './textBlocks';

test.each([
  ['many lines', 'A line of the log.\n'.repeat(2000), /\n$/],
  ['a long line of characters with two units each', '🏛'.repeat(20_000), /^(?:🏛)+$/u],
  ['a long line between short ones', `a\n${'x'.repeat(9000)}\nb`, /./],
  ['an empty text', '', /^/],
])('splits %s without losing anything', (_name, text, shape) => {
  const blocks = textBlocks(text);
  expect(blocks.join('')).toBe(text);
  for (const block of blocks) {
    expect(block.length).toBeLessThanOrEqual(8000);
    expect(block).toMatch(shape);
  }
});
