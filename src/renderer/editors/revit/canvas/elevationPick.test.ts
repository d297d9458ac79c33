import { expect, test } from 'vitest';
import { planElement } from '../../../plans/testing/planOf';
import { pickHeight } from './elevationPick';

/** The model is 100 m above the origin of the elevations. One metre is 20 pixels. */
const levels = [
  { id: 1, name: 'Level 1', elevation_m: 0, project_elevation_m: 100 },
  { id: 2, name: 'Level 2', elevation_m: 3 },
];
const wall = planElement('Wall', '9', {
  category: 'Walls',
  typeName: 'Brick',
  box: { xMin: 0, xMax: 1, yMin: 0, yMax: 1, zMin: 100, zMax: 102.8 },
});
const yOf = (height: number) => (110 - height) * 20;

test.each([
  [103.1, 103, 'Level head: Level 2'],
  [102.7, 102.8, 'Top of Walls Brick'],
  [101.51, 101.5, undefined],
])('a pointer at %d m picks %d m', (height, meant, label) => {
  const pick = pickHeight({ height, y: yOf(height) }, levels, wall, yOf);
  expect(pick.height).toBeCloseTo(meant, 6);
  expect(pick.label).toBe(label);
});
