import { BoxGeometry, Group, Mesh } from 'three';
import { expect, test } from 'vitest';
import { scaleToMetres, type UnitHint } from './scaleToMetres';

test.each<[number, UnitHint, number]>([
  [1500, 'auto', 1],
  [1501, 'auto', 0.01],
  [5000, 'auto', 0.01],
  [5001, 'auto', 0.001],
  [3, 'cm', 0.01],
  [3, 'mm', 0.001],
])('a model %d long in "%s" is scaled by %d', (length, hint, factor) => {
  const root = new Group().add(new Mesh(new BoxGeometry(length, 1, 1)));
  scaleToMetres(root, hint);
  expect(root.scale.toArray()).toEqual([factor, factor, factor]);
  expect(root.children[0]?.matrixWorld.elements[0]).toBeCloseTo(factor);
});

test('a model without geometry keeps its scale', () => {
  const root = new Group();
  scaleToMetres(root, 'cm');
  expect(root.scale.x).toBe(1);
});
