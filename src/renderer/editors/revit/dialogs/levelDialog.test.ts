import { expect, test } from 'vitest';
import { stripScale } from './RevitLevelDialog';

test('an elevation is picked at its position on the strip, in steps of 5 cm', () => {
  const { yOf, elevationAt } = stripScale([0, 3.1, 8.4]);
  expect([3.1, 5.26, -0.5].map((height) => elevationAt(yOf(height)))).toEqual([3.1, 5.25, -0.5]);
  expect(yOf(8.4)).toBeLessThan(yOf(0));
});
