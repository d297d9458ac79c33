import { expect, test } from 'vitest';
import { MARK_INK, MARK_LEG_STROKE, MARK_MAIN_STROKE, MARK_STROKE_WIDTH } from './markShape';

type Point = readonly [number, number];

/** Returns points along a line, close enough together to find every visible gap. */
function pointsAlong(line: readonly Point[], steps: number): readonly Point[] {
  return line.flatMap(([x, y], i) => {
    const [toX, toY] = line[i + 1] ?? [x, y];
    return Array.from({ length: steps }, (_, step): Point => {
      const part = step / steps;
      return [x + (toX - x) * part, y + (toY - y) * part];
    });
  });
}

test('drawing the two strokes reveals the whole logo', () => {
  const drawn = [MARK_MAIN_STROKE, MARK_LEG_STROKE].flatMap((stroke) => pointsAlong(stroke, 200));
  const edge = MARK_INK.flatMap((outline) => pointsAlong([...outline, ...outline.slice(0, 1)], 8));
  const hidden = edge.filter(
    ([x, y]) => !drawn.some(([toX, toY]) => Math.hypot(toX - x, toY - y) <= MARK_STROKE_WIDTH / 2),
  );
  expect(hidden).toEqual([]);
});

test('the logo has the bounds that the launch animation expects', () => {
  const points = MARK_INK.flat();
  const xs = points.map(([x]) => x);
  const ys = points.map(([, y]) => y);
  const bounds = [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)];
  expect(bounds).toEqual([222.627, 184.31, 573.849, 535.004]);
});
