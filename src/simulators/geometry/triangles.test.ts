import { expect, test } from 'vitest';
import { type Ring, rectangle } from './points';
import { trianglesOf } from './triangles';

const volumeOf = (triangles: ReturnType<typeof trianglesOf>): number =>
  triangles.reduce(
    (sum, [a, b, c]) =>
      sum +
      (a.x * (b.y * c.z - b.z * c.y) + a.y * (b.z * c.x - b.x * c.z) + a.z * (b.x * c.y - b.y * c.x)) / 6,
    0,
  );

const square = rectangle(0, 0, 2, 2);
const dented: Ring = [...square.slice(0, 3), { x: 1, y: 1 }];

test.each<[string, Ring, readonly Ring[], number]>([
  ['a box', square, [], 12],
  ['a box with a clockwise outline', square.toReversed(), [], 12],
  ['a prism with a concave outline', dented, [], 6],
  ['a box with a hole', square, [rectangle(0.5, 0.5, 1.5, 1.5)], 9],
])('the surface of %s is closed and faces outwards', (_case, outline, holes, volume) => {
  const prism = { kind: 'prism', surface: '', outline, holes, bottom: 1, top: 4 } as const;
  expect(volumeOf(trianglesOf(prism))).toBeCloseTo(volume);
});

test('a sloping plate has the given thickness', () => {
  const corners = square.map((at) => ({ ...at, z: at.y }));
  const plate = { kind: 'plate', surface: '', corners, thickness: 0.5 } as const;
  expect(volumeOf(trianglesOf(plate))).toBeCloseTo(2);
});
