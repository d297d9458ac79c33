import { expect, test } from 'vitest';
import type { PlanElement } from '../../../shared/cad/plan';
import { faceArea, materialRows } from './materials';

const wall: PlanElement = { guid: 'W', type: 'Wall', id: '', story: 0, layer: 1, drawIndex: 0 };
const part = (material: string, area: number | null, volume: number | null) => ({
  material,
  area,
  volume,
  core: false,
  finish: false,
});

test.each([
  ['whose foot is wider than the rest', 0.5, 4, [part('concrete', 15, 3.5), part('stone', 2, 0.5)], 15],
  ['whose parts stand on each other', 0.3, 4.5, [part('brick', 12, 3.6), part('concrete', 3, 0.9)], 15],
  ['whose parts are unknown', 0.3, 4.5, [], 15],
  ['whose thickness is unknown', 0, 4.5, [], null],
])('the face of a wall with a complex profile %s is measured', (_case, begThickness, volume, parts, area) => {
  const face = faceArea({ ...wall, profile: 'P' }, { begThickness }, undefined, volume, parts);
  expect(face).toEqual(area === null ? null : expect.closeTo(area));
});

test('an amount of material is unknown if that of one of its skins is', () => {
  const skins = [part('plaster', 10, 0.1), part('brick', null, 2), part('plaster', 10, null)];
  const quantities = { values: new Map(), skins };
  expect(materialRows('W', { quantities, material: null, area: 10, volume: 2.2 })).toEqual([
    ['W', 'mat:plaster', 20, null],
    ['W', 'mat:brick', null, 2],
  ]);
});
