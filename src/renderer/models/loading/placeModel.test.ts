import { BoxGeometry, Group, Mesh, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { placeModel, type UnitHint } from './placeModel';

test.each<[number, UnitHint, number]>([
  [1500, 'auto', 1],
  [1501, 'auto', 0.01],
  [5000, 'auto', 0.01],
  [5001, 'auto', 0.001],
  [3, 'cm', 0.01],
  [3, 'mm', 0.001],
])('a model %d long in "%s" is scaled by %d', (length, hint, factor) => {
  const root = new Group().add(new Mesh(new BoxGeometry(length, 1, 1)));
  placeModel(root, hint);
  expect(root.scale.toArray()).toEqual([factor, factor, factor]);
  expect(root.children[0]?.matrixWorld.elements[0]).toBeCloseTo(factor);
});

test('a model without geometry keeps its scale', () => {
  const root = new Group();
  placeModel(root, 'cm');
  expect(root.scale.x).toBe(1);
});

/** Returns a row of houses one metre apart, beginning at a place. */
const houses = (count: number, x: number, z = 0) =>
  Array.from({ length: count }, (_, index) => {
    const house = new Mesh(new BoxGeometry(1, 1, 1));
    house.position.set(x + index, 300, z);
    return house;
  });

test('a model in a national grid is moved near the origin by whole kilometres, at its height', () => {
  const root = new Group().add(...houses(20, 500_123.25, -5_400_456.5));
  placeModel(root, 'auto');
  const [first] = root.children;
  expect(first?.getWorldPosition(new Vector3()).toArray()).toEqual([123.25, 300, -456.5]);
});

test('a part that was left far away affects neither unit nor place', () => {
  const root = new Group().add(...houses(20, 0), ...houses(1, 6000));
  placeModel(root, 'auto');
  expect([root.scale.x, root.position.length()]).toEqual([1, 0]);
});
