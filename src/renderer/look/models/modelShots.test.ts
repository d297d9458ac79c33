import {
  Box3,
  BufferGeometry,
  Float32BufferAttribute,
  LineSegments,
  PerspectiveCamera,
  Vector3,
} from 'three';
import { describe, expect, test } from 'vitest';
import { uuidToIfcGuid } from '../../../shared/cad/ifcGuid';
import type { LookShot } from '../../../shared/records/look';
import { setElementTag } from '../../models/elementTags';
import type { PreparedModel, Storey } from '../../models/preparedModel';
import { type BoxElement, boxModel } from '../../models/testing/boxModel';
import { modelSummary } from '../summaries';
import { framePerspective, presetDirection } from './cameras';
import { frameShot } from './framing';
import { indexLookModel, type LookModel } from './LookModel';
import { selectElements } from './selection';

const UUID = '6FA459EA-EE8A-4CA4-894E-DB77E160355E';

const box = (id: string, type: string, storey: string, at: BoxElement['at']): BoxElement => ({
  id,
  type,
  storey,
  at,
  size: [2, 2, 2],
});

/** Two floors with two rows each. The second row is further north. */
const BOXES = [
  box('w1', 'IfcWallStandardCase', 'Ground', [1, 0, -1]),
  box('w2', 'IfcWall', 'Ground ', [5, 0, -1]),
  { ...box('d1', 'IfcDoor', 'ground', [1, 0, -9]), name: 'Wand Ä 1' },
  box(uuidToIfcGuid(UUID) ?? '', 'IfcWall', 'Upper', [1, 3, -1]),
  box('w4', 'IfcWall', 'Upper', [5, 3, -1]),
  box('s1', 'IfcSlab', 'Upper', [5, 3, -9]),
];
const STOREYS = [
  { name: 'Ground', elevation: 0 },
  { name: 'Upper', elevation: 3 },
];

const open = (
  boxes = BOXES,
  storeys: readonly Storey[] = STOREYS,
  more: Partial<PreparedModel> = {},
): Promise<LookModel> => {
  const prepared = { status: 'ready', app: 'none', path: '/cache/model.ifc', source: 'converted' };
  return indexLookModel({ key: '', path: '/House.pln', prepared }, { ...boxModel(boxes, storeys), ...more });
};

function frame(model: LookModel, shot: LookShot) {
  const notes: string[] = [];
  const selection = selectElements(model, shot, notes);
  const framing = frameShot(model, shot, selection, { width: 800, height: 600 }, notes);
  const ids = selection.shown.map((index) => model.elements[index]?.id ?? '');
  return { ...framing, ...selection, ids, notes };
}

test('describes a model to the agent in its own coordinate system', async () => {
  const undrawn = { 'IfcSpace (rooms, not drawn)': 99, 'IfcStair (no shape of its own)': 2 };
  expect(modelSummary(await open(BOXES, STOREYS, { undrawn }))).toEqual({
    path: '/House.pln',
    source_path: '/cache/model.ifc',
    source: 'converted',
    bounds: { min: [0, 0, 0], max: [6, 10, 5] },
    levels: [
      { index: 0, name: 'Ground', elevation: 0 },
      { index: 1, name: 'Upper', elevation: 3 },
    ],
    element_count: 6,
    types: {
      ...undrawn,
      IfcWall: 3,
      IfcWallStandardCase: 1,
      IfcDoor: 1,
      IfcSlab: 1,
    },
    frame: expect.any(String),
    warnings: [],
  });
  await expect(open([])).rejects.toThrow('The model has no geometry to show.');
});

test('curves of a model are drawn and belong to its elements', async () => {
  const prepared = boxModel([box('w1', 'IfcWall', 'Ground', [1, 0, -1])]);
  const points = new Float32BufferAttribute([0, 0, 0, 9, 0, 0], 3);
  const curve = new LineSegments(new BufferGeometry().setAttribute('position', points));
  setElementTag(curve, 'c1');
  prepared.root.add(curve);
  const source = { key: '', path: '/a.3dm', prepared: { status: 'ready', app: 'rhino', path: '/a.glb' } };
  const model = await indexLookModel(source, {
    ...prepared,
    elements: [...prepared.elements, { id: 'c1', type: 'Curve' }],
  });
  expect(model.bounds.max.x).toBe(9);
  await model.buildShotEdges();
  const shapes = [model.elements[1]?.shape ?? []].flat();
  expect(model.linesOf(shapes)?.geometry.drawRange).toEqual({ start: 0, count: 2 });
});

describe('a shot shows', () => {
  const UPPER = BOXES.slice(3).map(({ id }) => id);
  test.each<[Omit<LookShot, 'view'>, readonly string[], readonly string[]]>([
    [{ show_only: ['walls'] }, ['w1', 'w2', ...UPPER.slice(0, 2)], []],
    [{ hide: ['wall', 'slab'] }, ['d1'], []],
    [{ hide: ['wall'], focus: ['w1', 'IfcWall'] }, ['w1', 'd1', 's1'], []],
    [{ show_only: [UUID.toLowerCase()] }, UPPER.slice(0, 1), []],
    [{ show_only: ['wand a\u0308 1'] }, ['d1'], []],
    [{ hide: ['wall', 'slab', 'door'], focus: ['Wand Ä 1'] }, ['d1'], []],
    [{ level: 'UPP' }, UPPER, []],
    [{ level: '1', hide: ['s1'] }, UPPER.slice(0, 2), []],
    [
      { show_only: ['wal'], level: 2 },
      [],
      [
        'show_only: nothing matched wal (types here: IfcWall, IfcWallStandardCase, IfcDoor, IfcSlab)',
        'level 2 not found (levels: 0: Ground, 1: Upper)',
        'nothing is drawn: every element is filtered out',
      ],
    ],
  ])('%j', async (shot, ids, notes) => {
    const framed = frame(await open(), { view: '3d', ...shot });
    expect(framed).toMatchObject({ ids, notes, hiddenByFilter: BOXES.length - ids.length });
    expect(framed.focusMissing).toEqual(shot.focus?.slice(1) ?? []);
  });
});

test('a level without assigned elements is cut out by its height', async () => {
  const model = await open(BOXES.map(({ storey: _storey, ...rest }) => rest));
  expect(frame(model, { view: '3d', level: 0 })).toMatchObject({
    title: '3D · Ground from south-east',
    cut: 'only Ground: z from -0.02 to 2.98',
  });
  expect(frame(model, { view: '3d', level: 1 }).cut).toBe('only Upper: z from 2.98 up');
});

test.each<[LookShot, string, string | undefined, readonly string[]]>([
  [
    { view: 'plan', level: 1, cut_height: 0.5 },
    'Plan · Upper · cut 0.50 m',
    'plan cut 0.50 m above Upper (z = 3.50); everything above it is removed',
    [],
  ],
  [
    { view: 'section', section: { x: 1, look: 'north' } },
    'Section x = 1.00 · looking east',
    'section at x = 1.00, looking east; the part west of it is removed',
    ['a cut at x looks east or west; looking east'],
  ],
  [
    { view: 'section', section: { look: 'south' } },
    'Section y = 5.00 · looking south',
    'section at y = 5.00, looking south; the part north of it is removed',
    ['no section x or y given: cut through the middle at y = 5.00'],
  ],
  [
    { view: 'section', section: { x: 99 } },
    'Section x = 99.00 · looking east',
    'section at x = 99.00, looking east; the part west of it is removed',
    ['nothing is left on the kept side of the cut'],
  ],
  [
    { view: 'plan', show_only: [UUID] },
    'Plan · Ground · cut 1.20 m',
    'plan cut 1.20 m above Ground (z = 1.20); everything above it is removed',
    ['nothing is left on the kept side of the cut: pass `level` to see another storey'],
  ],
  [{ view: 'elevation', side: 'west' }, 'Elevation · west side', undefined, []],
  [
    { view: '3d', camera: { position: [1, 2, 3], look_at: [1, 2, 0] } },
    '3D · eye at 1.00, 2.00, 3.00',
    undefined,
    [],
  ],
])('%j is called "%s"', async (shot, title, cut, notes) => {
  expect(frame(await open(), shot)).toMatchObject({ title, notes });
  expect(frame(await open(), shot).cut).toBe(cut);
});

test('an element far from the rest is left out of the image, and the agent hears of it', async () => {
  const house = Array.from({ length: 12 }, (_, at) => box(`w${at}`, 'IfcWall', 'Ground', [2 * at, 0, 0]));
  const model = await open([...house, box('lost', 'IfcWall', 'Ground', [2000, 0, -500])]);
  const { metresPerPixel, notes } = frame(model, { view: 'plan' });
  expect(metresPerPixel).toBeLessThan(0.1);
  expect(notes).toEqual([
    '1 element lies far from the rest of this model and is left out of the frame: IfcWall lost at (2000, 500). Check whether it belongs there; frame it with area or focus to look.',
  ]);
  const { bounds, bounds_note } = modelSummary(model);
  expect(bounds.max).toEqual([23, 1, 2]);
  expect(bounds_note).toMatch(/^1 element lies .* left out of the bounds: IfcWall lost at \(2000, 500\)/);
  expect(frame(model, { view: 'plan', focus: ['lost'] })).toMatchObject({
    cameraInfo: { look_at: [2000, 500, expect.any(Number)] },
    notes: [],
  });
});

test('a plan begins with the storey nearest to zero', async () => {
  const storeys = [{ name: 'Foundation', elevation: -2.1 }, ...STOREYS];
  expect(frame(await open(BOXES, storeys), { view: 'plan' }).title).toBe('Plan · Ground · cut 1.20 m');
});

test('a small part fills the image, and its size isn’t rounded away', async () => {
  const model = await open([{ ...box('hinge', 'Brep', '', [0, 0, 0]), size: [0.04, 0.0125, 0.03] }], []);
  expect(modelSummary(model).bounds.max).toEqual([0.02, 0.015, 0.0125]);
  expect(frame(model, { view: 'elevation' }).metresPerPixel).toBeLessThan(0.04 / 600);
  const { position } = frame(model, { view: '3d' }).cameraInfo;
  expect(Math.hypot(...position)).toBeLessThan(0.15);
});

test('a model without storeys, such as a terrain, is cut only on request', async () => {
  const model = await open([box('a', 'A', '', [0, 5, 0])], []);
  expect(frame(model, { view: 'plan' })).toMatchObject({ title: 'Plan · model from above', planes: [] });
  expect(frame(model, { view: 'plan', cut_height: 1.2 })).toMatchObject({
    title: 'Plan · model · cut 1.20 m',
    cut: 'plan cut 1.20 m above the lowest point (z = 6.20); everything above it is removed',
  });
});

test('a plan names the windows of its storey that begin above the cut', async () => {
  const window = (id: string, storey: string, height: number) => box(id, 'IfcWindow', storey, [1, height, 0]);
  const windows = [
    window('low', 'Ground', 0.9),
    { ...window('w-1', 'ground', 1.6), name: 'Bath' },
    window('w-2', 'Ground', 1.8),
    window('up', 'Upper', 4.8),
  ];
  const model = await open([...BOXES, ...windows]);
  expect(frame(model, { view: 'plan' }).notes).toEqual([
    '2 windows of this storey begin above the cut and aren’t shown: Bath (w-1) at 1.60 m, w-2 at 1.80 m. A higher `cut_height` cuts through them.',
  ]);
  expect(frame(model, { view: 'plan', cut_height: 2 }).notes).toEqual([]);
  expect(frame(model, { view: 'plan', level: 1 }).notes).toEqual([
    expect.stringMatching(/^1 window of this storey begins above the cut and isn’t shown: up at 1.80 m/),
  ]);
});

test('the agent hears where north lies, which storeys are empty, and what a list leaves out', async () => {
  const many = Array.from({ length: 42 }, (_, at) => box(`e${at}`, `Type ${at}`, 'Ground', [at, 0, 0]));
  const warnings = Array.from({ length: 12 }, (_, at) => `Warning ${at}`);
  const model = await open(many, STOREYS, { north: 90, emptyStoreys: ['Roof'], warnings });
  const summary = modelSummary(model);
  expect(summary.north).toMatch(/^North lies 90° clockwise from y\..* north faces west, south faces east/);
  expect(summary.levels_note).toBe(
    'Nothing is drawn on these storeys of the file, so they aren’t listed: Roof.',
  );
  expect(Object.entries(summary.types).at(-1)).toEqual(['(2 other types)', 2]);
  expect(summary.warnings.at(-1)).toBe('… and 2 more');
  expect(frame(model, { view: 'elevation' }).title).toBe('Elevation · south side, which faces east');
});

test('the camera is placed as requested, and sees the whole box', () => {
  expect(presetDirection({ orbit: 30, tilt: 45 }).label).toBe('from south-east (turned 30°, 45° up)');
  expect(presetDirection({ preset: 'east', tilt: 0 }).direction.toArray()).toEqual([1, 0, -0]);
  const whole = new Box3(new Vector3(0, 0, 0), new Vector3(30, 5, 2));
  for (const preset of ['iso_nw', 'top', 'west'] as const) {
    const camera = new PerspectiveCamera(50, 4 / 3);
    framePerspective(camera, whole, presetDirection({ preset }).direction);
    camera.updateMatrixWorld();
    for (const corner of [whole.min, whole.max, new Vector3(30, 0, 0), new Vector3(0, 5, 2)]) {
      const { x, y } = corner.clone().project(camera);
      expect(Math.max(Math.abs(x), Math.abs(y)), preset).toBeLessThan(1);
    }
  }
});
