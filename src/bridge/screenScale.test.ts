import { expect, test } from 'vitest';
import { screenScale } from './screenScale';

test.each([
  [1, 1376, 1360, 1],
  [1.100000023841858, 1360, 1236, 1],
  [3, 1376, 907, 2],
  [1.25, 1360, 2040, 1.875],
])('a pixel ratio of %d with an outer width of %d and an inner width of %d is a scale of %d', (...facts) => {
  const [ratio, outer, inner, scale] = facts;
  expect(screenScale(ratio, outer, inner)).toBe(scale);
});
