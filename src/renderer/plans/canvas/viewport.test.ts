import { expect, test } from 'vitest';
import { screenToPlan } from '../draw/screen';
import { fittedView, isMouseWheel, notchFactor, wheelFactor, zoomedAbout } from './viewport';

test('fitting centres the plan between the toolbars, and gives a single point a margin of half a metre', () => {
  const view = fittedView({ minX: 10, minY: 5, maxX: 10, maxY: 5 }, 800, 600);
  const shown = 0.5 * (view?.scale ?? 0);
  expect(shown).toBeGreaterThan(450);
  expect(shown).toBeLessThan(600 - 2 * 44);
  expect(view && screenToPlan(view, 400, 300)).toEqual({ x: expect.closeTo(10), y: expect.closeTo(5) });
  expect(
    fittedView({ minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity }, 400, 200),
  ).toBeNull();
});

test('zooming keeps the point under the pointer in place, up to the limits', () => {
  const pointer = { x: 130, y: 70 };
  let view = { scale: 20, ox: 12, oy: 300 };
  const under = screenToPlan(view, 130, 70);
  for (let turn = 0; turn < 40; turn++) view = zoomedAbout(view, pointer, wheelFactor(-120, 1));
  expect(view.scale).toBe(5000);
  for (let turn = 0; turn < 80; turn++) view = zoomedAbout(view, pointer, wheelFactor(120, 1));
  expect(view.scale).toBe(0.05);
  expect(screenToPlan(view, 130, 70)).toEqual({ x: expect.closeTo(under.x), y: expect.closeTo(under.y) });
});

test.each([
  ['a notch of a mouse wheel', { deltaY: -53 }, 120, 1.2],
  ['a notch with Control pressed', { deltaY: 100, ctrlKey: true }, -120, 1 / 1.2],
  ['a wheel that counts lines', { deltaMode: 1, deltaY: -3 }, 0, 1.2],
  ['scrolling with two fingers', { deltaY: -11 }, 33, null],
  ['scrolling sideways with two fingers', { deltaX: 4, deltaY: -40 }, 120, null],
  ['a pinch', { deltaY: -4, ctrlKey: true }, 120, null],
])('%s is recognised', (_name, event, legacyDelta, factor) => {
  const turn = { deltaMode: 0, deltaX: 0, ctrlKey: false, ...event };
  expect(isMouseWheel(turn, legacyDelta)).toBe(factor !== null);
  if (factor !== null) expect(notchFactor(turn, legacyDelta)).toBeCloseTo(factor);
});
