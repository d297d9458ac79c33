import { expect, test } from 'vitest';
import { planarTextureCoordinates } from './TextureFrame';

const frame = { xSize: 2, ySize: 4, rotation: 0, fromCorner: false };

test.each([
  ['a floor, with north up', [0, 1, 0], [6, 9, -8], frame, [3, 2]],
  ['a wall to the south, upright', [0, 0, 1], [6, 8, 9], frame, [3, 2]],
  ['a wall to the east, from the south', [1, 0, 0], [9, 8, -6], frame, [3, 2]],
  ['a quarter turn', [0, 0, 1], [6, 8, 9], { ...frame, rotation: Math.PI / 2 }, [4, -1.5]],
  ['a missing size', [0, 0, 1], [6, 8, 9], { ...frame, xSize: 0 }, [6, 2]],
])('a texture is placed for %s', (_, normal, position, placed, expected) => {
  const [u, v] = planarTextureCoordinates(Float32Array.from(position), Float32Array.from(normal), placed);
  expect(u).toBeCloseTo(expected[0] as number);
  expect(v).toBeCloseTo(expected[1] as number);
});
