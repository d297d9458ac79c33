import { expect, test } from 'vitest';
import { type ModelView, planStorey } from './modelView';

const view: ModelView = { mode: 'plan', storey: null, cutHeight: null, wireframe: false, selection: [] };
const cellar = { name: 'Cellar', elevation: -3 };
const ground = { name: 'Ground', elevation: 0 };
const upper = { name: 'Upper', elevation: 3 };

test.each([
  ['the ground floor until the user chooses another storey', null, [cellar, ground, upper], ground],
  ['the chosen storey, also if the new version has a cellar', upper, [cellar, ground, upper], upper],
  [
    'the chosen storey at its new height',
    upper,
    [ground, { ...upper, elevation: 3.2 }],
    { ...upper, elevation: 3.2 },
  ],
  ['the storey of the right building', upper, [{ ...upper, elevation: 2 }, upper], upper],
  ['the ground floor if the chosen storey was deleted', upper, [cellar, ground], ground],
])('a plan shows %s', (_case, storey, storeys, shown) => {
  expect(planStorey({ ...view, storey }, storeys)).toEqual(shown);
});
