import { Box3, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { mainElements } from './mainElements';

/** Returns a cube of one metre at each place. */
const cubesAt = (...places: readonly number[]) =>
  places.map((x) => ({ x, box: new Box3(new Vector3(x, 0, 0), new Vector3(x + 1, 1, 1)) }));

const house = Array.from({ length: 19 }, (_, index) => index);

test.each([
  ['a single element far away', [...house, 2000], [2000]],
  ['distant elements on both sides', [-900, ...house, ...house, 2000, 2001], [-900, 2000, 2001]],
  ['an element in the neighbourhood', [...house, 100], []],
  ['two buildings far apart', [...house, ...house.map((x) => x + 2000)], []],
  ['a few objects far apart', [0, 2000, 4000], []],
])('%s', (_what, places, expected) => {
  const { box, distant } = mainElements(cubesAt(...places));
  expect(distant.map(({ x }) => x).sort((a, b) => a - b)).toEqual(expected);
  const main = places.filter((x) => !expected.includes(x));
  expect([box.min.x, box.max.x]).toEqual([Math.min(...main), Math.max(...main) + 1]);
});

test('a terrain around a small house belongs to the model', () => {
  const terrain = { x: 0, box: new Box3(new Vector3(-5000, -1, -5000), new Vector3(5000, 0, 5000)) };
  const { box, distant } = mainElements([...cubesAt(...house), terrain]);
  expect([box.max.x, distant]).toEqual([5000, []]);
});
