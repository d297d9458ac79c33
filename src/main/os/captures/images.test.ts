import { expect, test } from 'vitest';
import type { Picture } from '../../../shell/shell';
import { cropZoomCapture, isBlankCapture, largestWindow, scaleCapture } from './images';

/** Each pixel is a grey that tells where it lies. */
function picture(width: number, height: number, grey = (x: number, y: number) => y * width + x): Picture {
  const pixels = new Uint8Array(width * height * 4);
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) pixels.fill(grey(x, y), (y * width + x) * 4, (y * width + x) * 4 + 3);
  }
  for (let alpha = 3; alpha < pixels.length; alpha += 4) pixels[alpha] = 255;
  return { width, height, pixels };
}

const greys = ({ pixels }: Picture) => [...pixels].filter((_, index) => index % 4 === 0);

test('a capture is blank until a sampled pixel can be seen', () => {
  const pixels = new Uint8Array(200 * 100 * 4).fill(8);
  const capture = { width: 200, height: 100, pixels };
  expect(isBlankCapture(capture)).toBe(true);
  // Every fifth of the 20,000 pixels is looked at.
  pixels[4 * 4 + 3] = 9;
  expect(isBlankCapture(capture)).toBe(true);
  pixels[5 * 4 + 3] = 9;
  expect(isBlankCapture(capture)).toBe(false);
  expect(isBlankCapture({ width: 0, height: 4, pixels })).toBe(true);
  expect(isBlankCapture({ width: 4, height: 4, pixels: new Uint8Array() })).toBe(true);
});

test('scaling down averages what a pixel covers, scaling up blends between neighbours', () => {
  const board = picture(4, 2, (x, y) => (x + y) * 20);
  expect(greys(scaleCapture(board, 4, 2, 0.5))).toEqual([20, 60]);
  expect(greys(scaleCapture(board, 3, 1, 1))).toEqual([15, 40, 65]);
  const pair = picture(2, 1, (x) => x * 100);
  expect(greys(scaleCapture(pair, 4, 1, 1))).toEqual([0, 25, 75, 100]);
  expect(scaleCapture(board, 2, 1, 2)).toBe(board);
  expect(scaleCapture(board, 4, 2, 0.01)).toMatchObject({ width: 1, height: 1 });
});

test('zooming cuts the same rectangle from any two corners, and at least a pixel inside the image', () => {
  // Two pixels for each point of the frame.
  const capture = picture(8, 4);
  const cut = (...corners: [number, number, number, number]) =>
    greys(cropZoomCapture(capture, 4, 2, ...corners));
  expect(cut(1, 0, 2, 1)).toEqual([2, 3, 10, 11]);
  expect(cut(2, 1, 1, 0)).toEqual([2, 3, 10, 11]);
  expect(cut(50, 50, 60, 60)).toEqual([31]);
  expect(cut(-60, -60, -50, -50)).toEqual([0]);
  expect(cropZoomCapture(picture(3200, 3), 3200, 3, 0, 0, 3200, 3)).toMatchObject({ width: 1600, height: 2 });

  expect(() => cropZoomCapture(capture, 0, 2, 0, 0, 1, 1)).toThrow('zoom requires a known window frame');
  const blank = { width: 8, height: 4, pixels: new Uint8Array(8 * 4 * 4) };
  expect(() => cropZoomCapture(blank, 4, 2, 0, 0, 1, 1)).toThrow('blank capture');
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
