import { inflateSync } from 'node:zlib';
import { PNG } from 'pngjs';
import { expect, test } from 'vitest';
import { encodePicture } from './encodePicture';

const COLOUR_TYPE = 25;
const OPAQUE = [255, 255, 255, 255];

function encode(pixels: readonly number[], width = pixels.length / 4) {
  const file = encodePicture({ width, height: pixels.length / 4 / width, pixels: Uint8Array.from(pixels) });
  return { colourType: file[COLOUR_TYPE], pixels: [...PNG.sync.read(file).data] };
}

test('keeps alpha only where there is any, and takes it out of the colours', () => {
  expect(encode([30, 20, 10, 255, ...OPAQUE])).toEqual({
    colourType: 2,
    pixels: [10, 20, 30, 255, ...OPAQUE],
  });
  expect(encode([...OPAQUE, 0, 0, 64, 128, 3, 2, 1, 0, 9, 9, 200, 100])).toEqual({
    colourType: 6,
    pixels: [...OPAQUE, 128, 0, 0, 128, 1, 2, 3, 0, 255, 23, 23, 100],
  });
});

const SIZE = 64;

/** Repeatable, and without any pattern. */
const noise = (seed: number) => (Math.imul(seed + 1, 2654435761) >>> 13) % 256;

test.each<
  [content: string, filter: number, grey: (x: number, y: number, left: number, above: number) => number]
>([
  ['specks on a flat surface', 0, (x, y) => (noise(y * SIZE + x) < 20 ? 10 : 250)],
  ['rows that run evenly', 1, (x, y) => noise(y) + x * 3],
  ['columns that run evenly', 2, (x, y) => noise(x) + y * 3],
  ['a blur', 3, (x, y, left, above) => (x > 0 && y > 0 ? (left + above) >> 1 : noise(y * SIZE + x))],
  ['a ramp', 4, (x, y) => x * 3 + y * 5],
])('%s: written with filter %i, and read back as it was', (_content, filter, grey) => {
  const pixels = new Uint8Array(SIZE * SIZE * 4);
  const at = (x: number, y: number) => (y * SIZE + x) * 4;
  for (let y = 0; y < SIZE; y += 1) {
    for (let x = 0; x < SIZE; x += 1) {
      const value = grey(x, y, pixels[at(x - 1, y)] ?? 0, pixels[at(x, y - 1)] ?? 0);
      pixels.set([value, value + 1, value, 255], at(x, y));
    }
  }
  const file = encodePicture({ width: SIZE, height: SIZE, pixels });
  const data = file.indexOf('IDAT');
  const rows = inflateSync(file.subarray(data + 4, data + 4 + file.readUInt32BE(data - 4)));
  expect(rows[0]).toBe(filter);
  expect(PNG.sync.read(file).data.equals(pixels)).toBe(true);
});

test.each([
  [0, 1, 0],
  [2, 2, 15],
])('refuses %i × %i pixels of %i bytes', (width, height, bytes) => {
  expect(() => encodePicture({ width, height, pixels: new Uint8Array(bytes) })).toThrow('are no picture of');
});
