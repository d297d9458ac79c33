import { expect, test, vi } from 'vitest';
import { type PlanElement, WORKSHEET_STORY } from '../../../shared/cad/plan';
import { at } from '../testing/house';
import { angleStepForZoom, resolveSnap } from './resolveSnap';
import { buildSnapIndex, cellIntersections, snapSegmentsInCell } from './SnapIndex';
import { snapIndexFor } from './snapIndexFor';
import { SNAP_KINDS, type SnapContext, type SnapOverride } from './snapTypes';

function element(guid: string, type: string, parts: Partial<PlanElement>, story = 0): PlanElement {
  return { guid, type, id: guid, story, layer: 0, drawIndex: 0, ...parts };
}

const line = (guid: string, ax: number, ay: number, bx: number, by: number) =>
  element(guid, 'Line', { line: { begin: at(ax, ay), end: at(bx, by), pen: 1 } });

function wall(guid: string, ax: number, ay: number, bx: number, by: number): PlanElement {
  const a = at(ax, ay);
  const b = at(bx, by);
  return element(guid, 'Wall', {
    wall: { a, b, z: 0, width: 0.2, left: 0.1, right: 0.1, flipped: false },
    // Some programs send rings that don't repeat their first point.
    cut: [[at(ax, ay + 0.1), at(bx, by + 0.1), at(bx, by - 0.1), at(ax, ay - 0.1)]],
  });
}

/** At 100 pixels per metre, the snap distance of 10 pixels is 0.1 m. */
const USUAL: SnapContext = {
  tolerancePx: 10,
  scale: 100,
  anchor: null,
  ortho: false,
  angleStepDeg: 15,
  enabled: new Set(SNAP_KINDS),
  override: null,
  cycle: 0,
};

const duct = element('duct', 'Duct', {
  mep: { a: at(30, 0), b: at(34, 0) },
  connectors: [{ x: 30, y: 0, system: 'Supply air', shape: 'round', radius: 0.1 }],
});
const index = buildSnapIndex(
  {
    elements: [
      wall('wall', 0, 0, 10, 0),
      line('crossing', 4, -2, 4, 2),
      duct,
      // An arc from 315° to 45°, which passes angle 0.
      element('arc', 'Arc', {
        arc: {
          origin: at(20, 20),
          radius: 1,
          ratio: 1,
          angle: 0,
          begAngle: (7 * Math.PI) / 4,
          endAngle: Math.PI / 4,
          reflected: false,
          pen: 1,
        },
      }),
    ],
  },
  0,
);

test.each<[name: string, x: number, y: number, context: Partial<SnapContext>, expected: object]>([
  [
    'an endpoint rather than the line',
    0.05,
    0.02,
    {},
    { kind: 'endpoint', point: at(0, 0), element: 'wall' },
  ],
  ['the next candidate after Tab', 0.05, 0, { cycle: 1 }, { index: 1 }],
  ['the intersection of two elements', 4.03, 0.03, {}, { kind: 'intersection', point: at(4, 0) }],
  ['a midpoint', 5.02, 0, {}, { kind: 'midpoint', point: at(5, 0) }],
  [
    'a corner of a ring that does not repeat its first point',
    0.02,
    -0.12,
    {},
    { kind: 'endpoint', point: at(0, -0.1) },
  ],
  [
    'the end of a wall rather than a nearer corner if a wall is drawn',
    0.02,
    -0.06,
    { joinsWalls: true },
    { kind: 'endpoint', point: at(0, 0) },
  ],
  ['the end of an arc that passes angle 0', 20.7, 20.7, {}, { kind: 'endpoint', element: 'arc' }],
  ['an arc, but not the rest of its circle', 21.02, 20, {}, { kind: 'nearest', element: 'arc' }],
  [
    'a connector from a larger distance',
    30,
    0.13,
    {},
    { kind: 'connector', label: 'Connector: Supply air ø200' },
  ],
  ['a connector rather than an endpoint at the same place', 30.02, 0.05, {}, { kind: 'connector' }],
  [
    'the foot of the perpendicular from the anchor',
    7.02,
    0.05,
    { anchor: at(7, 3) },
    { kind: 'perpendicular', point: at(7, 0) },
  ],
  [
    'only the kind chosen for this pick',
    0.02,
    0,
    { override: 'midpoint' },
    { kind: null, point: at(0.02, 0) },
  ],
  ['nothing if snaps are turned off for this pick', 0, 0, { override: 'off' }, { kind: null }],
  [
    'a point that the tool adds',
    50,
    50,
    { extra: [{ ...at(50.05, 50), kind: 'endpoint' }] },
    { point: at(50.05, 50) },
  ],
  [
    'a point that comes first rather than a nearer endpoint',
    0.05,
    0,
    { extra: [{ ...at(0.2, 0), kind: 'center', label: 'Same place', firstWithin: 24 }] },
    { point: at(0.2, 0), label: 'Same place' },
  ],
  ['nothing that the tool filters out', 5, 0, { filter: () => false }, { kind: null }],
  ['a vertical alignment', 10.02, 1.5, {}, { kind: 'alignment', label: 'Vertical alignment' }],
  [
    'the intersection of two alignments',
    4.02,
    -20,
    { anchor: at(1, -20) },
    { label: 'Intersection of alignments' },
  ],
  [
    'the axis of the anchor rather than a nearer corner',
    14,
    -0.02,
    { anchor: at(20, -0.07) },
    { point: at(14, -0.07) },
  ],
  ['an axis rather than an aligned corner', 14, -0.02, { anchor: at(26, -0.25) }, { point: at(14, -0.25) }],
  [
    'an aligned corner if the direction is not close to an axis',
    14,
    -0.02,
    { anchor: at(15, -1) },
    { point: at(14, 0) },
  ],
  ['the grid', 52.4, 60.6, { grid: 1 }, { kind: 'grid', point: at(52, 61) }],
  [
    'the intersection of guide lines',
    60,
    60,
    { guideLines: GUIDES() },
    { kind: 'intersection', label: 'Guide intersection' },
  ],
])('snaps to %s', (_name, x, y, context, expected) => {
  expect(resolveSnap(index, at(x, y), { ...USUAL, ...context })).toMatchObject(expected);
});

function GUIDES() {
  return [
    [at(0, 60.02), at(1, 60.02)],
    [at(60, 0), at(60, 1)],
  ] as const;
}

/** A slab whose upper edge bulges by 5 m, a turned wall with a line on it, and crossings beside a small circle. */
const curved = buildSnapIndex(
  {
    elements: [
      element('slab', 'Slab', {
        slab: {
          outline: [at(0, 0), at(10, 0), at(10, 5), at(0, 5)],
          holes: [],
          arcs: [{ b: 2, e: 3, angle: Math.PI }],
          level: 0,
          thickness: 0.2,
        },
      }),
      element('small', 'Circle', {
        arc: {
          pen: 1,
          origin: at(30.5, 30.5),
          radius: 0.4,
          ratio: 1,
          angle: 0,
          begAngle: 0,
          endAngle: 0,
          reflected: false,
          whole: true,
        },
      }),
      line('across', 29, 30.2, 32, 30.2),
      line('up', 30.95, 29, 30.95, 32),
      line('turned', 50, 50, 53, 51),
      line('on it', 50.3, 50.1, 52.7, 50.9000000001),
    ],
  },
  0,
);

test.each<[name: string, x: number, y: number, context: Partial<SnapContext>, expected: object]>([
  ['the true curve', 5 + 3.02, 5 + 4.03, {}, { kind: 'nearest', element: 'slab' }],
  ['nothing on the chord of a curve', 6, 5.02, { enabled: new Set(['nearest']) }, { kind: null }],
  [
    'a curve at a right angle',
    8.02,
    9.02,
    { anchor: at(11, 13), enabled: new Set(['perpendicular']) },
    { kind: 'perpendicular', point: { x: expect.closeTo(8, 9), y: expect.closeTo(9, 9) } },
  ],
  ['a crossing beside a small circle', 30.94, 30.19, {}, { kind: 'intersection', point: at(30.95, 30.2) }],
  [
    'the crossing of a line and a circle',
    30.23,
    30.21,
    {},
    { kind: 'intersection', point: { x: expect.closeTo(30.5 - Math.sqrt(0.07), 9), y: 30.2 } },
  ],
  ['no crossing of lines that lie on each other', 51.2, 50.4, {}, { kind: 'nearest' }],
])('near curves and turned lines, it snaps to %s', (_name, x, y, context, expected) => {
  const found = resolveSnap(curved, at(x, y), { ...USUAL, ...context });
  expect(found).toMatchObject(expected);
  if (found.element !== 'slab') return;
  expect(Math.hypot(found.point.x - 5, found.point.y - 5)).toBeCloseTo(5, 9);
  expect(found.candidates.filter(({ kind }) => kind === 'nearest').length).toBeLessThan(2);
});

test('walls drawn along or across a turned building are parallel to it, and a single sloping wall turns nothing', () => {
  const angle = (37 * Math.PI) / 180;
  /** Returns a point of a building that is turned and has survey coordinates. */
  const inSite = (x: number, y: number) =>
    at(
      400_123 + x * Math.cos(angle) - y * Math.sin(angle),
      5_300_457 + x * Math.sin(angle) + y * Math.cos(angle),
    );
  const corners = [inSite(0, 0), inSite(12, 0), inSite(12, 8), inSite(0, 8)];
  const sides = corners.map((a, side) => {
    const b = corners[(side + 1) % 4] ?? a;
    return wall(`${side}`, a.x, a.y, b.x, b.y);
  });
  const building = buildSnapIndex({ elements: sides }, 0);
  const anchor = inSite(3, 2);
  const directionTo = (x: number, y: number, context: Partial<SnapContext> = {}) => {
    const { point, label } = resolveSnap(building, inSite(x, y), { ...USUAL, anchor, ...context });
    const degrees = (Math.atan2(point.y - anchor.y, point.x - anchor.x) * 180) / Math.PI;
    return [Number(degrees.toFixed(6)), label];
  };
  expect(directionTo(8, 2.08)).toEqual([37, 'Along the building']);
  expect(directionTo(2.93, 6)).toEqual([127, 'Along the building']);
  // The pointer is further from the line than the snap distance.
  expect(directionTo(9, 1.8)).toEqual([37, 'Along the building']);
  expect(directionTo(9, 4.2, { angleStepDeg: 5 })).toEqual([55, '55°']);
  // The pointer is also aligned with the axis of a wall, although a corner of its face is closer to the pointer.
  const aligned = inSite(15.04, 8);
  expect(resolveSnap(building, inSite(15, 8.08), { ...USUAL, anchor: inSite(15.04, 2) })).toMatchObject({
    label: 'Intersection of alignments',
    point: { x: expect.closeTo(aligned.x, 5), y: expect.closeTo(aligned.y, 5) },
  });

  const single = buildSnapIndex({ elements: sides.slice(0, 1) }, 0);
  const level = at(anchor.x + 5, anchor.y + 0.05);
  expect(resolveSnap(single, level, { ...USUAL, anchor })).toMatchObject({
    label: 'Horizontal alignment',
    point: at(anchor.x + 5, anchor.y),
  });
});

test('a typed length follows the axis through the anchor, not a corner near the axis', () => {
  const typed = { ...USUAL, anchor: at(-3, 0.07), onlyDirection: true };
  const pointer = at(0.02, 0.02);
  expect(resolveSnap(index, pointer, typed).point).toEqual(at(0.02, 0.07));
  expect(resolveSnap(index, pointer, { ...typed, cycle: 1 }).point).toEqual(at(0, 0));
  expect(resolveSnap(index, pointer, { ...typed, override: 'endpoint' }).point).toEqual(at(0, 0));
  expect(resolveSnap(index, pointer, { ...typed, anchor: at(-3, 0.5) }).point).toEqual(at(0, 0));
  expect(resolveSnap(index, pointer, { ...typed, enabled: new Set() }).point).toEqual(pointer);
});

test('Shift keeps the point on an axis, on which it still snaps', () => {
  const withShift = { ...USUAL, anchor: at(-3, 0.05), ortho: true };
  const result = resolveSnap(index, at(0.02, 0.5), withShift);
  expect(result).toMatchObject({ kind: 'endpoint', point: at(0, 0.05) });
  expect(result.guides.at(-1)).toEqual({ a: at(-3, 0.05), b: at(0, 0.05) });
  expect(resolveSnap(index, at(-60, 0.5), withShift)).toMatchObject({ kind: 'ortho', point: at(-60, 0.05) });
  const override: SnapOverride = 'endpoint';
  expect(resolveSnap(index, at(-60, 0.5), { ...withShift, override }).point).toEqual(at(-60, 0.5));
});

test('a direction close to an angle increment snaps to it, except near the anchor', () => {
  const angle = { ...USUAL, anchor: at(100, 100), enabled: new Set(['angle'] as const) };
  expect(resolveSnap(index, at(101, 99.02), angle)).toMatchObject({ kind: 'angle', label: '315°' });
  expect(resolveSnap(index, at(101, 100.13), angle).kind).toBeNull();
  expect(resolveSnap(index, at(100.1, 100), angle).kind).toBeNull();
  expect([5, 30, 100, 400].map(angleStepForZoom)).toEqual([45, 15, 5, 1]);
});

test('a segment is found in every cell that it crosses, and an empty story has no snaps', () => {
  const scattered = Array.from({ length: 400 }, (_, n) =>
    line(`${n}`, n, (n * 37) % 400, n + 0.5, (n * 37) % 400),
  );
  const large = buildSnapIndex({ elements: [line('long', -0.3, 399.7, 400.2, -0.9), ...scattered] }, 0);
  for (let share = 0; share <= 1; share += 0.003) {
    const x = -0.3 + 400.5 * share;
    const y = 399.7 - 400.6 * share;
    const cx = Math.floor(x / large.cell);
    const cy = Math.floor(y / large.cell);
    expect(snapSegmentsInCell(large, cx, cy)).toContain(0);
  }
  const empty = buildSnapIndex({ elements: [] }, 0);
  expect(cellIntersections(empty, 5, 5)).toEqual([]);
  expect(resolveSnap(empty, at(0.5, 0.5), USUAL).kind).toBeNull();
});

test('after a change, the previous index is used until a new one is ready, but never that of another plan', () => {
  vi.useFakeTimers();
  const plan = (source: string, x: number) => ({ source, elements: [line('line', x, 0, x, 1)] });
  const first = snapIndexFor(plan('a.pln', 1), 0);
  const changed = plan('a.pln', 2);
  const onReady = vi.fn();
  expect(snapIndexFor(changed, 0, onReady)).toBe(first);
  vi.runAllTimers();
  expect(onReady).toHaveBeenCalledOnce();
  expect(snapIndexFor(changed, 0).px[0]).toBe(2);
  expect(snapIndexFor(plan('a.pln', 3), 0, undefined, true).px[0]).toBe(3);
  expect(snapIndexFor(plan('b.pln', 4), 0).px[0]).toBe(4);

  const worksheet = (x: number) => ({
    source: 'a.pln',
    elements: [{ ...line('line', x, 0, x, 1), story: WORKSHEET_STORY }],
  });
  snapIndexFor(worksheet(5), WORKSHEET_STORY);
  expect(snapIndexFor(worksheet(6), WORKSHEET_STORY).px[0]).toBe(6);
  vi.useRealTimers();
});
