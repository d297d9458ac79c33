import { beforeEach, expect, test, vi } from 'vitest';
import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { fakeDolva } from '../../../../dev/fakeDolva';
import { at } from '../../../../plans/testing/house';
import { planDoor, planElement, planOf, planWall } from '../../../../plans/testing/planOf';
import type { ArchicadEditor, EditHit } from '../../editorTypes';
import { ToolHand } from '../testing/ToolHand';
import { deleteEdge, deleteHole, filletNode } from './areaEdits';
import { type NodeAction, nodeTool } from './nodeTool';
import { choosePetRow, openPetPalette, petPaletteRows } from './petPaletteRows';
import { polygonTool } from './polygonTool';

const OUTLINE = [at(0, 0), at(8, 0), at(8, 6), at(0, 6)];
const HOLE = [at(1, 1), at(2, 1), at(2, 2), at(1, 2)];
const closed = (ring: readonly PlanPoint[]) => [...ring, ...ring.slice(0, 1)];

const SLAB = planElement('Slab', 'slab', {
  slab: { outline: OUTLINE, holes: [HOLE], level: 0, thickness: 0.2 },
});
const WALL = planWall('wall', at(0, 0), at(8, 0));
const DOOR = planDoor('door', 'wall', 2);

const holes = [{ polygonOutline: closed(HOLE), polygonArcs: [] }];
/** Archicad's responses. Closed outlines repeat their first point at the end. */
const DETAILS: Readonly<Record<string, object>> = {
  slab: { type: 'Slab', details: { polygonOutline: closed(OUTLINE), polygonArcs: [], holes } },
  ring: { type: 'PolyLine', details: { coordinates: closed(OUTLINE), arcs: [] } },
  wall: {
    type: 'Wall',
    details: { begCoordinate: at(0, 0), endCoordinate: at(8, 0), geometryType: 'Straight', flipped: false },
  },
};

let details = DETAILS;
let hand: ToolHand;
const warning = () => hand.store.getState().toolUi?.warning;

function open(elements: readonly PlanElement[], selected: string): void {
  hand = new ToolHand(elements);
  hand.store.getState().setSelected([selected]);
}

beforeEach(() => {
  details = DETAILS;
  const { api } = fakeDolva({
    archicad: {
      call: async ({ parameters }) => {
        const request = JSON.stringify(parameters);
        const found = Object.keys(details).find((id) => request.includes(`"${id}"`));
        return { ok: true, result: { detailsOfElements: [details[found ?? ''] ?? { error: {} }] } };
      },
    },
  });
  globalThis.dolva = api;
});

const CORNER: EditHit = { id: 'slab', kind: 'vertex', contour: 0, index: 2, at: at(8, 6) };
const TOP: EditHit = { id: 'slab', kind: 'edge', contour: 0, index: 2, a: at(8, 6), b: at(0, 6), angle: 0 };
const IN_HOLE: EditHit = { id: 'slab', kind: 'vertex', contour: 1, index: 2, at: at(2, 2) };

/** Clicks before Archicad has responded, and waits for the result. */
async function nodeEdit(action: NodeAction, feature: EditHit, ...to: readonly [number, number]) {
  hand.tools.start(nodeTool(action, feature));
  hand.click(to);
  await vi.waitFor(() => expect(hand.edited.length > 0 || warning()).toBeTruthy());
  return hand.edited[0]?.spec;
}

const reshaped = (fields: object) => ({ op: 'ac.geom', command: 'setGeometry', fields });

test.each<[NodeAction, EditHit, [number, number], outline: PlanPoint[], arcs?: object[]]>([
  ['moveNode', CORNER, [9, 7], [at(0, 0), at(8, 0), at(9, 7), at(0, 6)]],
  // A node that is dropped on its neighbour is removed.
  ['moveNode', CORNER, [8, 0], [at(0, 0), at(8, 0), at(0, 6)]],
  ['insertNode', TOP, [4, 8], [at(0, 0), at(8, 0), at(8, 6), at(4, 8), at(0, 6)]],
  ['curveEdge', TOP, [4, 10], OUTLINE, [{ begIndex: 2, endIndex: 3, arcAngle: expect.closeTo(Math.PI) }]],
  ['curveEdge', TOP, [4, 6], OUTLINE],
  ['offsetAll', TOP, [4, 7], [at(-1, -1), at(9, -1), at(9, 7), at(-1, 7)]],
])('%s sends the whole outline of a slab and keeps its hole', async (action, hit, to, outline, arcs = []) => {
  open([SLAB], 'slab');
  const spec = await nodeEdit(action, hit, ...to);
  expect(spec).toMatchObject(reshaped({ polygonOutline: closed(outline), polygonArcs: arcs, holes }));
  expect(hand.store.getState().modifyTool).toBeNull();
});

test.each<[row: string, feature: EditHit, at: readonly [number, number]]>([
  ['pet.moveNode', CORNER, [8, 6]],
  ['pet.insertNode', TOP, [4, 6]],
  ['edit.drag', { id: 'slab', kind: 'body', a: at(0, 0), b: at(8, 0) }, [4, 3]],
])(
  '%s ignores another click where the palette was opened, unless the user chose it',
  async (row, feature, [x, y]) => {
    open([SLAB], 'slab');
    const { store, tools } = hand;
    // The palette uses only these parts of an editor.
    const editor = {
      store,
      tools,
      canvas: () => ({ view: () => ({ scale: 100 }) }),
    } as unknown as ArchicadEditor;
    openPetPalette(editor, feature, hand.pointer(x, y), 'click');
    expect(store.getState().petPalette?.active).toBe(row);
    hand.click([x + 0.04, y + 0.04]);
    await new Promise((done) => setTimeout(done));
    expect(hand.edited).toEqual([]);

    choosePetRow(editor, row);
    hand.click([x + 0.04, y + 0.04]);
    await vi.waitFor(() => expect(hand.edited).toHaveLength(1));
  },
);

test('a moved node keeps the corners that somebody else has moved since the tool started', async () => {
  open([SLAB], 'slab');
  hand.tools.start(nodeTool('moveNode', CORNER));
  const answered = () => new Promise((done) => setTimeout(done));
  await answered();
  const outline = [at(-2, 0), ...OUTLINE.slice(1)];
  details = { slab: { type: 'Slab', details: { polygonOutline: closed(outline), polygonArcs: [], holes } } };
  hand.store.getState().setPlan(planOf([{ ...SLAB, id: 'changed' }]), null);
  await answered();
  hand.click([9, 7]);
  const moved = closed([at(-2, 0), at(8, 0), at(9, 7), at(0, 6)]);
  expect(hand.edited).toMatchObject([{ spec: reshaped({ polygonOutline: moved }) }]);
});

test('moving the first corner of a closed polyline moves its first and last point', async () => {
  open([planElement('PolyLine', 'ring', { polyline: { points: closed(OUTLINE), pen: 1 } })], 'ring');
  const spec = await nodeEdit('moveNode', { ...CORNER, id: 'ring', index: 0, at: at(0, 0) }, -1, -1);
  expect(spec).toMatchObject(reshaped({ coordinates: closed([at(-1, -1), at(8, 0), at(8, 6), at(0, 6)]) }));
});

test('edits are refused if a hole would no longer lie inside the outline', async () => {
  open([SLAB], 'slab');
  await nodeEdit('moveNode', IN_HOLE, 9, 2);
  expect(warning()).toBe('A hole must stay inside the outline.');
  hand.tools.stop('cancel');
  await nodeEdit('moveNode', { ...CORNER, index: 0, at: at(0, 0) }, 4, 4);
  expect(warning()).toBe('This would cut through a hole.');
  expect(hand.edited).toEqual([]);
});

test('a new node stays on the edge, even if the pointer is aligned with another corner', async () => {
  open([SLAB, planElement('Line', 'line', { line: { begin: at(4, 9), end: at(5, 9.5), pen: 1 } })], 'slab');
  hand.store.getState().changeSnaps({ off: false });
  const spec = await nodeEdit('insertNode', TOP, 4.03, 6.04);
  expect(spec).toMatchObject(
    reshaped({ polygonOutline: closed([at(0, 0), at(8, 0), at(8, 6), at(4, 6), at(0, 6)]) }),
  );
});

test('an offset for which the outline is too small is refused', async () => {
  open([SLAB], 'slab');
  await nodeEdit('offsetAll', TOP, 4, 2.5);
  expect(warning()).toBe('The outline is too small for this offset.');
  expect(hand.edited).toEqual([]);
});

const START: EditHit = { id: 'wall', kind: 'end', which: 'begCoordinate', at: at(0, 0), other: at(8, 0) };
const AXIS: EditHit = { id: 'wall', kind: 'body', a: at(0, 0), b: at(8, 0) };

test('moving the start of a wall keeps its door in place, and the wall cannot become too short for it', async () => {
  open([WALL, DOOR], 'wall');
  await nodeEdit('moveEnd', START, 2, 0);
  expect(warning()).toBe('A door or window sits past that point: move it first.');
  hand.click([7.995, 0]);
  expect(warning()).toBe('A wall must be at least 10 mm long.');
  hand.click([-1, 0]);
  expect(hand.edited).toMatchObject([
    {
      spec: {
        label: 'Stretch',
        specs: [
          { op: 'ac.geom', ids: ['wall'], fields: { begCoordinate: at(-1, 0) } },
          { op: 'ac.modify', ids: ['door'], fields: { centerOffset: 3 } },
        ],
      },
    },
  ]);
});

test('a wall accepts a new node beside its door, and only walls without doors can be curved to both sides', async () => {
  open([WALL, DOOR], 'wall');
  await nodeEdit('insertNode', AXIS, 2.3, 1);
  expect(warning()).toBe('A door or window is there.');
  hand.click([5, 1]);
  expect(hand.edited).toMatchObject([{ spec: { command: 'wallNode', at: [5, 1] } }]);

  open([WALL, DOOR], 'wall');
  await nodeEdit('curveEdge', AXIS, 4, 4);
  expect(warning()).toBe('This wall has doors or windows: curve it to its other side.');
  open([WALL], 'wall');
  const turned = { begCoordinate: at(8, 0), endCoordinate: at(0, 0), flipped: true };
  expect(await nodeEdit('curveEdge', AXIS, 4, 4)).toMatchObject(
    reshaped({ ...turned, arcAngle: expect.closeTo(Math.PI) }),
  );
});

test('an element whose geometry cannot be read is not changed, and the next click ends the tool', async () => {
  open([planElement('Line', 'lost')], 'lost');
  await nodeEdit('moveEnd', { ...START, id: 'lost' }, 1, 1);
  expect(warning()).toBe('The geometry of this line could not be read from Archicad.');
  hand.click([1, 1]);
  expect(hand.store.getState().modifyTool).toBeNull();
  expect(hand.edited).toEqual([]);
});

test('corners can be rounded or cut off, and edges and holes can be removed', async () => {
  open([SLAB], 'slab');
  const runEdit: ArchicadEditor['edits']['runEdit'] = async (spec, ids) => {
    hand.edited.push({ spec, ids });
    return hand.outcome;
  };
  // The parts of the editor that these edits use.
  const editor = { src: '/house.pln', store: hand.store, edits: { runEdit } } as ArchicadEditor;
  const node = { id: 'slab', at: at(8, 6), all: false };
  const fields = () => {
    const spec = hand.edited.pop()?.spec;
    return spec?.op === 'ac.geom' && spec.command === 'setGeometry' ? spec.fields : null;
  };
  expect(await filletNode(editor, node, { mode: 'fillet', radius: 1 })).toBeNull();
  expect(fields()).toMatchObject({
    polygonOutline: closed([at(0, 0), at(8, 0), at(8, 5), at(7, 6), at(0, 6)]),
    polygonArcs: [{ begIndex: 2, endIndex: 3, arcAngle: expect.closeTo(Math.PI / 2) }],
  });
  expect(await filletNode(editor, node, { mode: 'chamfer', radius: 1, distance2: 2 })).toBeNull();
  expect(fields()).toMatchObject({
    polygonOutline: closed([at(0, 0), at(8, 0), at(8, 5), at(6, 6), at(0, 6)]),
    polygonArcs: [],
  });
  const tooWide = filletNode(editor, { ...node, all: true }, { mode: 'fillet', radius: 3 });
  expect(await tooWide).toBe('The radius does not fit these edges.');
  expect(await deleteEdge(editor, TOP)).toBe('This edge cannot be removed: its neighbours do not meet.');
  expect(await deleteHole(editor, { id: 'slab', contour: 1, at: at(2, 2) })).toBeNull();
  expect(fields()).toMatchObject({ polygonOutline: closed(OUTLINE), holes: [] });
});

test.each<
  [subtracts: boolean, ring: [number, number][], outline: PlanPoint[] | string, holes?: PlanPoint[][]]
>([
  [
    false,
    [
      [7, 1],
      [10, 3],
    ],
    [at(0, 0), at(8, 0), at(8, 1), at(10, 1), at(10, 3), at(8, 3), at(8, 6), at(0, 6)],
  ],
  [
    true,
    [
      [6, 4],
      [9, 9],
    ],
    [at(0, 0), at(8, 0), at(8, 4), at(6, 4), at(6, 6), at(0, 6)],
  ],
  [
    true,
    [
      [4, 4],
      [5, 5],
    ],
    OUTLINE,
    [HOLE, [at(4, 4), at(4, 5), at(5, 5), at(5, 4)]],
  ],
  [
    true,
    [
      [2, 2],
      [5, 5],
    ],
    'A hole cannot touch another hole.',
  ],
  [
    true,
    [
      [4, -1],
      [5, 9],
    ],
    'It must lie inside the outline or cut one piece from it',
  ],
  [
    false,
    [
      [10, 1],
      [12, 3],
    ],
    'It must overlap the outline',
  ],
  // The rectangle lies beside the outline, so nothing would change.
  [
    true,
    [
      [8, 1],
      [10, 3],
    ],
    'It must lie inside the outline or cut one piece from it',
  ],
  // The rectangle touches only a corner, so the outline would touch itself.
  [
    false,
    [
      [8, 6],
      [9, 7],
    ],
    'It must overlap the outline',
  ],
])(
  'with subtracting = %s, a rectangle with the corners %j results in %j',
  async (subtracts, corners, outline, left = [HOLE]) => {
    open([SLAB], 'slab');
    hand.store.getState().setDrawSettings('slab', { method: 'rectangle', values: {} });
    hand.tools.start(polygonTool('slab', subtracts));
    await new Promise((done) => setTimeout(done));
    hand.click(...corners);
    if (typeof outline === 'string') {
      expect(warning()).toBe(outline);
      expect(hand.edited).toEqual([]);
      return;
    }
    const spec = hand.edited[0]?.spec;
    const fields = spec?.op === 'ac.geom' && spec.command === 'setGeometry' ? spec.fields : {};
    const written = fields.polygonOutline as PlanPoint[];
    expect(sorted(written.slice(1))).toEqual(sorted(outline));
    expect(fields.holes).toMatchObject(left.map((hole) => ({ polygonOutline: closed(hole) })));
  },
);

/** Ignores the order of the points, because a clipped outline may start at any of them. */
const sorted = (ring: readonly PlanPoint[]) => ring.map(({ x, y }) => `${x} ${y}`).sort();

test.each<[string, EditHit, PlanElement, armed: string, first: string]>([
  ['a corner', CORNER, SLAB, 'pet.moveNode', 'moveNode filletNode filletAll addPolygon subtractPolygon'],
  [
    'an edge',
    TOP,
    SLAB,
    'pet.insertNode',
    'insertNode curveEdge tangentEdge offsetEdge offsetAll deleteEdge addPolygon subtractPolygon',
  ],
  ['an end of a wall', START, WALL, 'pet.moveEnd', 'moveEnd'],
  [
    'a node of a mesh',
    CORNER,
    planElement('Mesh', 'mesh'),
    'edit.drag',
    'drag rotate mirror elevate multiply',
  ],
])('the pet palette for %s begins with the suitable commands', (_what, hit, element, armed, first) => {
  const { rows, armed: begins } = petPaletteRows(hit, element, { isWorksheet: false, hasZones: true });
  expect(begins).toBe(armed);
  expect(rows[0]?.map((id) => id.split('.')[1]).join(' ')).toBe(first);
  const onSheet = petPaletteRows(hit, element, { isWorksheet: true, hasZones: true });
  expect(onSheet.rows.flat()).not.toContain('edit.elevate');
});
