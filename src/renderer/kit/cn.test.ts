import { expect, test } from 'vitest';
import { cn } from './cn';

test.each([
  [['text-base text-ink', 'text-ink-2'], 'text-base text-ink-2'],
  [['h-10', 'h-row'], 'h-row'],
  [['rounded-md', 'rounded-card'], 'rounded-card'],
  [['duration-fast', 'duration-200'], 'duration-200'],
  [['px-2', { 'px-4': true, hidden: false }, ['py-1', null]], 'px-4 py-1'],
])('%j is joined to %s', (values, expected) => {
  expect(cn(...values)).toBe(expected);
});
