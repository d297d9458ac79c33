import { expect, test } from 'vitest';
import { screenToPlan } from '../draw/screen';
import { viewAfterWheel } from './viewAfterWheel';
import { fittedView, zoomedAbout } from './viewport';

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
  for (let turn = 0; turn < 40; turn++) view = zoomedAbout(view, pointer, 1.35);
  expect(view.scale).toBe(5000);
  for (let turn = 0; turn < 80; turn++) view = zoomedAbout(view, pointer, 1 / 1.35);
  expect(view.scale).toBe(0.05);
  expect(screenToPlan(view, 130, 70)).toEqual({ x: expect.closeTo(under.x), y: expect.closeTo(under.y) });
});

test.each([
  ['a notch of a mouse wheel', { deltaY: -53, wheelDeltaY: 120 }, 1.2],
  ['a notch with Control pressed', { deltaY: 100, wheelDeltaY: -120, ctrlKey: true }, 1 / 1.2],
  ['a wheel that counts lines', { deltaMode: 1, deltaY: -3 }, 1.2],
  ['scrolling with two fingers', { deltaY: -11, wheelDeltaY: 33 }, null],
  ['scrolling sideways with two fingers', { deltaX: 4, deltaY: -40, wheelDeltaY: 120 }, null],
  ['a pinch', { deltaY: -4, wheelDeltaY: 120, ctrlKey: true }, 1.01],
])('%s is recognised', (_name, event, factor) => {
  const turn = { deltaMode: 0, deltaX: 0, ctrlKey: false, ...event };
  const { scale, ox, oy } = viewAfterWheel(
    { scale: 1, ox: 5, oy: 5 },
    turn,
    { x: 5, y: 5 },
    { scrolls: true },
  );
  expect(scale).toBeCloseTo(factor ?? 1);
  expect([ox, oy]).toEqual(factor ? [5, 5] : [5 - turn.deltaX, 5 - turn.deltaY]);
});
