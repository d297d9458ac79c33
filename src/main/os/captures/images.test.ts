import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { PNG } from 'pngjs';
import { expect, test } from 'vitest';
import type { Picture } from '../../../shell/shell';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import {
  cropZoomCapture,
  encodePng,
  isBlankCapture,
  largestWindow,
  readPicture,
  scaleCapture,
} from './images';

/** Returns an image in which the grey level of each pixel shows its position. */
function picture(width: number, height: number, grey = (x: number, y: number) => y * width + x): Picture {
  const pixels = new Uint8Array(width * height * 4);
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) pixels.fill(grey(x, y), (y * width + x) * 4, (y * width + x) * 4 + 3);
  }
  for (let alpha = 3; alpha < pixels.length; alpha += 4) pixels[alpha] = 255;
  return { width, height, pixels };
}

const greys = ({ pixels }: Picture) => [...pixels].filter((_, index) => index % 4 === 0);

test('a capture is blank if all sampled pixels are transparent', () => {
  const pixels = new Uint8Array(200 * 100 * 4).fill(8);
  const capture = { width: 200, height: 100, pixels };
  expect(isBlankCapture(capture)).toBe(true);
  // Only every fifth of the 20,000 pixels is checked.
  pixels[4 * 4 + 3] = 9;
  expect(isBlankCapture(capture)).toBe(true);
  pixels[5 * 4 + 3] = 9;
  expect(isBlankCapture(capture)).toBe(false);
  expect(isBlankCapture({ width: 0, height: 4, pixels })).toBe(true);
  expect(isBlankCapture({ width: 4, height: 4, pixels: new Uint8Array() })).toBe(true);
});

test('scaling keeps areas in place and blends fine details', async () => {
  const halves = picture(40, 20, (x) => (x < 20 ? 50 : 200));
  for (const scale of [0.5, 2]) {
    const scaled = await scaleCapture(halves, 40, 20, scale);
    expect(scaled).toMatchObject({ width: 40 * scale, height: 20 * scale });
    expect([greys(scaled)[0], greys(scaled).at(-1)]).toEqual([50, 200]);
  }
  const stripes = picture(40, 20, (x) => (x % 2) * 200);
  const blended = greys(await scaleCapture(stripes, 40, 20, 0.5))[110];
  expect(Math.abs((blended ?? 0) - 100)).toBeLessThan(10);
  expect(await scaleCapture(halves, 20, 10, 2)).toBe(halves);
  expect(await scaleCapture(halves, 40, 20, 0.01)).toMatchObject({ width: 1, height: 1 });
});

test('an image keeps its colours and transparency when it is written and read', async () => {
  const pixels = Uint8Array.of(200, 100, 50, 255, 10, 20, 30, 128);
  const file = Buffer.from(await encodePng({ width: 2, height: 1, pixels }), 'base64');
  expect([...PNG.sync.read(file).data]).toEqual([...pixels]);
  const path = join(temporaryFolder(), 'picture.png');
  writeFileSync(path, file);
  const read = await readPicture(path);
  expect({ ...read, pixels: [...read.pixels] }).toEqual({ width: 2, height: 1, pixels: [...pixels] });
});

test('zooming accepts any two opposite corners, and returns at least one pixel', async () => {
  // The image has two pixels per point of the frame.
  const capture = picture(8, 4);
  const cut = async (...corners: [number, number, number, number]) =>
    greys(await cropZoomCapture(capture, 4, 2, ...corners));
  expect(await cut(1, 0, 2, 1)).toEqual([2, 3, 10, 11]);
  expect(await cut(2, 1, 1, 0)).toEqual([2, 3, 10, 11]);
  expect(await cut(50, 50, 60, 60)).toEqual([31]);
  expect(await cut(-60, -60, -50, -50)).toEqual([0]);
  expect(await cropZoomCapture(picture(3200, 3), 3200, 3, 0, 0, 3200, 3)).toMatchObject({
    width: 1600,
    height: 2,
  });

  await expect(cropZoomCapture(capture, 0, 2, 0, 0, 1, 1)).rejects.toThrow(
    'zoom requires a known window frame',
  );
  const blank = { width: 8, height: 4, pixels: new Uint8Array(8 * 4 * 4) };
  await expect(cropZoomCapture(blank, 4, 2, 0, 0, 1, 1)).rejects.toThrow('blank capture');
});

test('the largest window is the first of equals', () => {
  const windows = [
    { id: 1, width: 10, height: 10 },
    { id: 2, width: 40, height: 10 },
    { id: 3, width: 20, height: 20 },
  ];
  expect(largestWindow(windows)?.id).toBe(2);
  expect(largestWindow([])).toBeNull();
});
