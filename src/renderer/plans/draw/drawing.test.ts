import { expect, test } from 'vitest';
import type { PlanView } from '../planTypes';
import { LIGHT_PAPER } from './colours';
import { drawMarquee, drawPlanGrid } from './overlays';
import { type DrawingContext, type DrawingSurface, penLineWidth } from './screen';
import { drawTextBlock } from './textBlocks';

/** Returns a canvas context that records method calls and accepts every setting. */
function recordingContext() {
  const calls: (readonly [name: string, ...args: unknown[]])[] = [];
  const settings: Record<string, unknown> = {};
  // The tested functions only call methods and set properties, which the proxy supports.
  const ctx = new Proxy(settings, {
    get: (_, name: string) =>
      name in settings ? settings[name] : (...args: unknown[]) => calls.push([name, ...args]),
  }) as unknown as DrawingContext;
  const argsOf = (wanted: string) => calls.filter(([name]) => name === wanted).map(([, ...args]) => args);
  return { ctx, settings, argsOf };
}

const viewAt = (scale: number) => ({ scale, ox: 0, oy: 0 });

const surfaceOf = (ctx: DrawingContext, view: PlanView, width = 100, height = 100): DrawingSurface => ({
  ctx,
  view,
  ratio: 1,
  paper: LIGHT_PAPER,
  region: { x0: 0, y0: 0, x1: width, y1: height },
});

test.each([
  ['in its own size', 100, undefined, '25.0px'],
  ['at least in its minimum size', 20, 9, '9.0px'],
  ['not at all if it would be smaller than a third of that', 10, 9, null],
  ['not at all if it would be unreadable', 15, undefined, null],
])('a text is drawn %s', (_name, scale, minPx, size) => {
  const { ctx, settings, argsOf } = recordingContext();
  const surface = surfaceOf(ctx, { scale, ox: 50, oy: 50 });
  const block = {
    kind: 'text',
    element: '',
    position: { x: 0, y: 0 },
    lines: [{ text: '2.50', size: 0.25 }],
    angle: 0,
    color: [0, 0, 0],
    align: 'center',
    ...(minPx && { minPx }),
  } as const;
  drawTextBlock(surface, block, 'black');
  expect(argsOf('fillText')).toHaveLength(size ? 1 : 0);
  expect(settings.font).toEqual(size ? `${size} Arial, Helvetica, sans-serif` : undefined);
});

test.each([
  [20, 1],
  [5, 10],
  [1, 100],
  [0.05, null],
])('at %d pixels per metre, the grid has a line every %s metres', (scale, step) => {
  const { ctx, argsOf } = recordingContext();
  const width = 1000;
  const height = 7;
  drawPlanGrid(surfaceOf(ctx, viewAt(scale), width, height));
  const upright = argsOf('lineTo').filter(([, y]) => y === height);
  expect(upright).toHaveLength(step === null ? 0 : Math.floor(width / scale / step) + 1);
});

test('lines get wider when zooming in but never too thin to see, and a box drawn to the left is dashed', () => {
  expect(penLineWidth(viewAt(100), 0.13)).toBeCloseTo(1.3);
  expect(penLineWidth(viewAt(2), 0.13)).toBe(0.7);
  const { ctx, argsOf } = recordingContext();
  const surface = surfaceOf(ctx, viewAt(1));
  drawMarquee(surface, { x0: 50, y0: 0, x1: 10, y1: 30 });
  drawMarquee(surface, { x0: 10, y0: 0, x1: 50, y1: 30 });
  expect(argsOf('setLineDash')).toEqual([[[5, 4]], [[]]]);
  expect(argsOf('strokeRect')).toEqual([
    [10.5, 0.5, 40, 30],
    [10.5, 0.5, 40, 30],
  ]);
});
