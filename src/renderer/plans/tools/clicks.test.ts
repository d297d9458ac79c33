import { expect, test } from 'vitest';
import { doubleClickDetector, dragDetector, type PointerMoment } from './clicks';

const at = (x: number, time: number): PointerMoment => ({ screen: { x, y: 0 }, time });

test.each([
  ['a click with an unsteady hand', 3, 400, false],
  ['a click that slips', 7, 100, false],
  ['a short and slow drag', 7, 400, true],
  ['a long and quick drag', 40, 60, true],
])('%s: %i pixels in %i ms', (_what, pixels, ms, isDrag) => {
  const drags = dragDetector();
  drags.press(at(0, 1000));
  expect(drags.release(at(pixels, 1000 + ms))).toBe(isDrag);
});

test('two presses are a double click if they follow quickly, and the third press starts a new count', () => {
  const isDoubleClick = doubleClickDetector();
  const presses = [at(0, 0), at(0, 500), at(1, 700), at(1, 800), at(9, 900)];
  expect(presses.map(isDoubleClick)).toEqual([false, false, true, false, false]);
});
