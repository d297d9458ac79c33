import { expect, test } from 'vitest';
import { point, type Ring, rectangle, signedArea } from './points';
import { regionAround } from './regions';

const south = rectangle(0, 0, 6, 0.2);
const east = rectangle(5.8, 0, 6, 4);
const west = rectangle(0, 0, 0.2, 4);
const north = (from = 0): Ring => rectangle(from, 3.8, 6, 4);

test.each([
  ['a box', [south, east, west, north()], 5.6 * 3.6],
  ['a box with a wall that divides it', [south, east, west, north(), rectangle(3, 0.2, 3.2, 3.8)], 2.8 * 3.6],
  [
    'a box with a wall that ends in it',
    [south, east, west, north(), rectangle(3, 0, 3.2, 2)],
    5.6 * 3.6 - 0.36,
  ],
  ['a box with a pillar', [south, east, west, north(), rectangle(2, 1, 2.4, 1.4)], 5.6 * 3.6],
  ['a box with a gap', [south, east, west, north(1)], 0],
  ['a place without walls', [], 0],
])('the region in %s has the right area', (_, walls, area) => {
  expect(signedArea(regionAround(walls, point(1, 1.2)))).toBeCloseTo(area, 3);
});
