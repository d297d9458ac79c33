import { Color } from 'three';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RhinoPoint, RhinoSnapKind, RhinoSnapPoints } from '../../../../shared/cad/rhino/document';
import { RhinoWireOverlay } from '../scene/RhinoWireOverlay';
import { rhinoTestView } from '../testing/views';
import { SnapFinder } from './RhinoSnapFinder';

const MILLIMETRES = { scale: 0.001, origin: [0, 0, 0] } as const;
/** A view 20 m wide, with 5 cm per pixel. The origin of the model is at 200, 100. */
const top = rhinoTestView('Top');
const settle = () => new Promise((resolve) => setTimeout(resolve));

let wires: RhinoWireOverlay;
beforeEach(() => {
  const curve = (id: string, ...points: readonly number[]) =>
    [id, { kind: 'curve', positions: Float32Array.from(points), color: new Color() }] as const;
  // The second line runs half a metre, or 10 pixels, below the first.
  wires = new RhinoWireOverlay(
    new Map([
      curve('long', -5, 0, 0, 5, 0, 0),
      curve('short', 4, 0, 0.5, 5, 0, 0.5),
      // One side of a square with its centre at (0, 3 m), and a piece of a circle around the same point.
      curve('round', -1, 0, -2, 1, 0, -2, -0.2, 0, -4.5, 0.2, 0, -4.5),
    ]),
  );
});
afterEach(() => wires.dispose());

const POINTS: readonly RhinoSnapPoints[] = [
  {
    id: 'long',
    points: [
      { kind: 'end', p: [5000, 0, 0] },
      { kind: 'mid', p: [0, 0, 0] },
    ],
  },
  { id: 'short', points: [{ kind: 'end', p: [5000, -500, 0] }] },
  { id: 'round', points: [{ kind: 'center', p: [0, 3000, 0] }] },
];
const fetchPoints = async (ids: readonly string[]) => POINTS.filter(({ id }) => ids.includes(id));

interface Look {
  readonly at: readonly [x: number, y: number];
  readonly kinds: readonly RhinoSnapKind[];
  readonly oneShot?: RhinoSnapKind;
  readonly base?: RhinoPoint;
  readonly start?: RhinoPoint;
}

const look = (finder: SnapFinder, { at: [x, y], kinds, oneShot, base, start }: Look) =>
  finder.find(
    top,
    x,
    y,
    { wires, frame: MILLIMETRES },
    { osnaps: new Set(kinds), runner: { snap: oneShot ?? null, base: base ?? null, start: start ?? null } },
  );

test.each<[string, Look, object | null]>([
  ['a nearby end', { at: [290, 100], kinds: ['end', 'near'] }, { kind: 'end', point: [5000, 0, 0], x: 300 }],
  [
    'the line if its end is too far away',
    { at: [287, 100], kinds: ['end', 'near'] },
    { kind: 'near', x: 287 },
  ],
  ['only the typed kind', { at: [205, 100], kinds: ['near'], oneShot: 'mid' }, { kind: 'mid' }],
  ['nothing if the typed kind is not found', { at: [250, 100], kinds: ['near'], oneShot: 'end' }, null],
  [
    'the start of the outline that is drawn, even if an end is nearer',
    { at: [295, 100], kinds: ['end'], start: [4500, 0, 0] },
    { kind: 'end', point: [4500, 0, 0], x: 290 },
  ],
  ['nothing if no line is near', { at: [200, 87], kinds: ['near'] }, null],
  [
    'the foot of a perpendicular',
    { at: [220, 100], kinds: ['perp', 'near'], base: [-2000, 3000, 0] },
    { kind: 'perp', point: [-2000, 0, 0], x: 160 },
  ],
  [
    'nothing if the perpendicular misses the line',
    { at: [220, 100], kinds: ['perp'], base: [-9000, 3000, 0] },
    null,
  ],
  ['nothing if a perpendicular has no base point', { at: [220, 100], kinds: ['perp'] }, null],
  [
    'the centre if the pointer is on the circumference',
    { at: [201, 11], kinds: ['center', 'near'] },
    { kind: 'center', point: [0, 3000, 0] },
  ],
  ['a straight line rather than a centre', { at: [201, 61], kinds: ['center', 'near'] }, { kind: 'near' }],
  ['the nearer of two lines', { at: [298, 107], kinds: ['end'] }, { id: 'short', kind: 'end' }],
])('a click snaps to %s', async (_what, place, hit) => {
  const finder = new SnapFinder(fetchPoints);
  look(finder, place);
  await settle();
  const found = look(finder, place);
  if (hit) expect(found).toMatchObject(hit);
  else expect(found).toBeNull();
});

test('snap points are requested once, and again after a change of the object or a failed request', async () => {
  const place: Look = { at: [300, 100], kinds: ['end'] };
  const answers: ((records: readonly RhinoSnapPoints[] | Promise<never>) => void)[] = [];
  const finder = new SnapFinder(() => new Promise((resolve) => answers.push(resolve)));
  const loaded = vi.fn();
  finder.loaded.on(loaded);
  look(finder, place);
  look(finder, place);
  expect(answers).toHaveLength(1);
  answers[0]?.(Promise.reject(new Error('Rhino has gone')));
  await settle();
  look(finder, place);
  finder.forget(['long']);
  // This response describes the object before its change.
  answers[1]?.(POINTS);
  await settle();
  expect(look(finder, place)).toBeNull();
  expect(loaded).not.toHaveBeenCalled();
  answers[2]?.(POINTS);
  await settle();
  expect(look(finder, place)).toMatchObject({ kind: 'end' });
  expect(answers).toHaveLength(3);
  expect(loaded).toHaveBeenCalledOnce();
});
