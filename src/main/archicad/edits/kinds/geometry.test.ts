import { expect, test } from 'vitest';
import type {
  ArchicadOp,
  GeometryCommand,
  OpLine,
  OpPoint,
} from '../../../../shared/cad/archicad/operations';
import { partGuid } from '../../../../simulators/archicad/seed';
import { guidOf } from '../../../../simulators/archicad/values';
import { openForEditing, wall } from '../simulated/openForEditing';
import { testUndoAndRedo } from '../simulated/undoAndRedo';

/** A wall without openings, from (0.365, 4.6) to (4.0125, 4.6). The other wall runs north from (7, 3.4). */
const plain = wall('IW-04');
const other = wall('IW-03');
/** A wall from (4.1875, 3.4) to (7, 3.4), with a door 0.75 m from its start. */
const withDoor = wall('IW-02');
const slab = partGuid('slab', 'S-01');
/** A zone whose stamp lies in the stretched area. */
const zone = partGuid('zone', '0.1');
const fill = partGuid('fill', 'H-01');
const arc = partGuid('arc', 'A-01');
const circle = partGuid('circle', 'CI-01');

const geom = (ids: readonly string[], command: GeometryCommand): ArchicadOp[] => [
  { op: 'ac.geom', ids, ...command },
];
const segment = (from: OpPoint, to: OpPoint): OpLine => [from, to];
const across = (x: number) => segment([x, 0], [x, 20]);
const ring = [
  { x: 1, y: 1 },
  { x: 2, y: 1 },
  { x: 2, y: 2 },
  { x: 1, y: 1 },
];
const pairs = [[plain, other]] as const;

testUndoAndRedo({
  'a split': geom([slab, fill], { command: 'split', line: across(5) }),
  'a split beyond the door': geom([withDoor], { command: 'split', line: across(6) }),
  'an adjustment to a line': geom([plain], { command: 'adjust', target: { line: across(3) } }),
  'an adjustment to an element': geom([plain], { command: 'adjust', target: { id: other } }),
  'an intersection': geom([plain, other], { command: 'intersect', pairs }),
  'a fillet': geom([plain, other], { command: 'fillet', pairs, radius: 0.5 }),
  'a chamfer': geom([plain, other], { command: 'chamfer', pairs, distance1: 0.5 }),
  'moving two edges': geom([slab], {
    command: 'offsetEdge',
    edges: [
      { id: slab, edge: 0, offset: 0.5 },
      { id: slab, edge: 1, offset: 0.4 },
    ],
  }),
  'trimming the end': geom([plain], { command: 'trim', cuts: [across(3)], at: [3.5, 4.7] }),
  'trimming the begin': geom([plain], { command: 'trim', cuts: [across(1), across(3)], at: [0.5, 4.7] }),
  'trimming an arc': geom([arc], {
    command: 'trim',
    cuts: [segment([0, -4], [20, -4])],
    at: [4.2, -4.6],
  }),
  'a new shape': geom([plain], { command: 'setGeometry', fields: { endCoordinate: { x: 3, y: 5 } } }),
  'a new outline': geom([fill], {
    command: 'setGeometry',
    fields: {
      coordinates: [
        { x: 4, y: 8 },
        { x: 6, y: 8 },
        { x: 6, y: 12 },
        { x: 4, y: 8 },
      ],
    },
  }),
  'the first curve of a wall': geom([plain], { command: 'setGeometry', fields: { arcAngle: 0.5 } }),
  'the first hole and the first curved edge of a slab': geom([slab], {
    command: 'setGeometry',
    fields: {
      polygonArcs: [{ begIndex: 0, endIndex: 1, arcAngle: 0.5 }],
      holes: [{ polygonOutline: ring, polygonArcs: [] }],
    },
  }),
  'a wall node': geom([plain], { command: 'wallNode', line: across(2), at: [2, 5] }),
  'a stretch': geom([plain, slab, zone], {
    command: 'stretch',
    polygon: [
      [3, -1],
      [20, -1],
      [20, 20],
      [3, 20],
    ],
    vector: [0.5, 0.2, 0],
  }),
  'a new size': geom([plain, circle], { command: 'resize', origin: [0, 0], ratio: 0.5 }),
  'a copy of another size': geom([circle], { command: 'resize', origin: [0, 0], ratio: 2, copy: true }),
});

test.each<[string, ArchicadOp[]]>([
  ['a split before the door', geom([withDoor], { command: 'split', line: across(4.5) })],
  [
    'a split of a curved wall with a window',
    geom([wall('AW-02')], {
      command: 'split',
      line: segment([0, 2], [20, 2]),
    }),
  ],
  ['a trim of a wall with a door', geom([withDoor], { command: 'trim', cuts: [across(6)], at: [6.5, 3.4] })],
  [
    'a cut through a circle',
    geom([circle], {
      command: 'split',
      line: segment([14, -9], [14, 0]),
    }),
  ],
])('%s can’t be undone', async (_name, operations) => {
  const project = await openForEditing();
  const undo = { canUndo: true, undoBlocked: true };
  expect(await project.edit(...operations)).toMatchObject({ status: 'ok', result: { failed: [], undo } });
  expect(await project.undo()).toMatchObject({ status: 'not_undoable' });
});

test('a trim removes the clicked piece, and the element keeps its id', async () => {
  const project = await openForEditing();
  const { elements } = project.archicad.house;
  const count = elements.size;
  await project.edit(
    ...geom([plain], { command: 'trim', cuts: [across(1)], at: [0.5, 4.7] }),
    ...geom([arc], { command: 'trim', cuts: [segment([0, -4], [20, -4])], at: [4.2, -4.6] }),
  );
  expect(elements.size).toBe(count);
  expect(elements.get(plain)?.details).toMatchObject({
    begCoordinate: { x: 1 },
    endCoordinate: { x: 4.0125 },
  });
  const { begAngle, endAngle } = elements.get(arc)?.details ?? {};
  expect([begAngle, endAngle].map((angle) => Math.sin(Number(angle)) * 1.4 - 3.2)).toEqual([
    expect.closeTo(-3.2),
    expect.closeTo(-4),
  ]);
});

test('a trimmed wall keeps the windows in the remaining piece', async () => {
  const project = await openForEditing();
  const { house } = project.archicad;
  const trimmed = wall('AW-04');
  const command = {
    command: 'trim',
    cuts: [segment([-2, 4], [2, 4])],
    at: [0, 1],
  } as const;
  const outcome = await project.edit(...geom([trimmed], command));
  const [gone, left] = ['W-07', 'W-08'].map((id) => house.elements.get(partGuid('window', id)));
  expect(gone).toBeUndefined();
  const now = guidOf(left?.details.ownerElementId);
  expect(outcome).toMatchObject({ result: { failed: [], created: [now], replaced: [[trimmed, now]] } });
});

test('reports a refusal for each element', async () => {
  const project = await openForEditing();
  const failures = async (ids: readonly string[], command: GeometryCommand) => {
    const outcome = await project.edit(...geom(ids, command));
    if (outcome.status === 'rejected') return outcome.failed;
    return outcome.status === 'ok' ? outcome.result.failed : outcome;
  };
  const column = partGuid('column', 'C-01');
  const fields = { origin: { x: 0, y: 0 } };
  expect(await failures([column], { command: 'setGeometry', fields })).toEqual([
    { id: column, message: 'The geometry of a Column cannot be changed here' },
  ]);
  expect(await failures([plain], { command: 'trim', cuts: [across(20)], at: [2, 4.6] })).toEqual([
    { id: plain, message: 'Nothing crosses it there to trim to' },
  ]);
  const message = 'Somebody else works on it';
  project.archicad.act('refuse', { ids: ['IW-03'], message });
  expect(await failures([plain, other], { command: 'resize', origin: [0, 0], ratio: 2 })).toEqual([
    { id: other, message },
  ]);
  expect(await failures([plain, other], { command: 'intersect', pairs })).toEqual([
    { id: plain, message },
    { id: other, message: 'Archicad refused it' },
  ]);
  expect(await failures([plain, other], { command: 'fillet', pairs, radius: 0.1 })).toEqual([
    { id: plain, message },
    { id: other, message },
  ]);
});

test('undo moves back only the edge that was moved', async () => {
  const project = await openForEditing();
  const outlineOf = () => project.archicad.house.elements.get(slab)?.details.polygonOutline;
  const before = outlineOf();
  const edges = [
    { id: slab, edge: 0, offset: 0.5 },
    { id: slab, edge: 2, offset: -100 },
  ];
  const refused = [{ id: slab, message: 'The edge can’t be moved there' }];
  expect(await project.edit(...geom([slab], { command: 'offsetEdge', edges }))).toMatchObject({
    result: { ids: [slab], failed: refused },
  });
  expect(outlineOf()).not.toEqual(before);
  await project.undo();
  expect(outlineOf()).toEqual(before);
});
