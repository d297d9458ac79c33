import { expect, test, vi } from 'vitest';
import { toPlanElement } from './planElement';

const context = { storyByLevel: new Map([[1, 0]]), storyByView: new Map([[7, 2]]) };
const bbox = { min: [0, 0, 0], max: [4, 0.3, 2.8] };
const ends = { a: [0, 0.15, 0], b: [4, 0.15, 0] };
const square = [
  [0, 0],
  [1, 0],
  [1, 1],
];
const BOX_RING = [
  { x: 0, y: 0 },
  { x: 4, y: 0 },
  { x: 4, y: 0.3 },
  { x: 0, y: 0.3 },
  { x: 0, y: 0 },
];

const made = (record: object) => toPlanElement({ id: 5, level_id: 1, ...record }, context);
const annotationOf = (record: object) => made({ point: [1, 2], ...record })?.annotation;

test.each([
  ['a level and a view', { level_id: 1, owner_view: 7 }, 0],
  ['an unknown level and a view', { level_id: 9, owner_view: 7 }, 2],
  ['an unknown level and an unknown view', { level_id: 9, owner_view: 9 }, undefined],
])('an element with %s', (_where, record, story) => {
  expect(made({ kind: 'wall', bbox, ...record })?.story).toBe(story);
});

test('elements with too little data to be drawn are left out', () => {
  const records = [
    { kind: 'wall', line: ends },
    { kind: 'room', bbox },
    { kind: 'instance', point: [1, 1] },
    { kind: 'text', point: [0, 0], text: '\r\n\n' },
    { kind: 'dimension', segments: [{ text: '1' }] },
    { kind: 'region', loops: [square.slice(1)] },
    { kind: 'railing', path: [[0, 0]] },
    { kind: 'beam', id: 'five', bbox },
  ];
  expect(records.map(made)).toEqual(records.map(() => null));
  expect(made({ kind: 'opening' })).toMatchObject({ type: 'Door', opening: { owner: null } });
});

test('a wall has the cut that Revit sends, or else its bounding box', () => {
  const wall = {
    kind: 'wall',
    bbox,
    type: 'Brick',
    fill: ' #ff0033 ',
    line: { ...ends, left_m: 0.1, width_m: 0.3 },
  };
  expect(made({ ...wall, cut_polys: [{ outer: square }, { outer: [] }], rep: 'projected' })).toMatchObject({
    guid: '5',
    type: 'Wall',
    id: 'Brick',
    drawIndex: 2,
    planRep: 'below',
    fillColor: [1, 0, 0.2],
    cut: [square.map(([x, y]) => ({ x, y }))],
    material: 'revit:wall',
    wall: { a: { x: 0, y: 0.15 }, width: 0.3, left: 0.1, right: 0.15, arc: false, locationLine: null },
  });
  const bare = made({ kind: 'wall', bbox, props: { curtain: true } });
  expect(bare).toMatchObject({ cut: [BOX_RING], material: 'revit:curtain', planRep: 'cut' });
  expect(bare).not.toHaveProperty('wall');
});

test('a curtain wall has its panels and mullions along its middle', () => {
  const line = { ...ends, left_m: 0.3, right_m: 0.1 };
  const mullions = [{ at_m: 1, width_m: 0.1, depth_m: 0.2 }, square, { width_m: 1 }];
  const curtain = { grid_m: [0, 1, 2.5, 4], mullions };
  expect(made({ kind: 'wall', bbox, line, curtain })?.wall?.curtain).toEqual({
    gridT: [0.25, 0.625],
    mullions: [
      [
        { x: 0.95, y: 0.15 },
        { x: 1.05, y: 0.15 },
        { x: 1.05, y: 0.35 },
        { x: 0.95, y: 0.35 },
        { x: 0.95, y: 0.15 },
      ],
      square.map(([x, y]) => ({ x, y })),
    ],
  });
  const empty = made({ kind: 'wall', bbox, line, props: { curtain: true } });
  expect(empty?.wall?.curtain).toEqual({ gridT: [], mullions: [] });
});

test('ducts, pipes and trays are runs, whatever kind Revit reports', () => {
  const duct = {
    kind: 'mep',
    builtin: 'OST_DuctCurves',
    bbox,
    line: { ...ends, diameter_m: 0.4, system: 'Supply' },
  };
  const connectors = [{ index: 0, origin: [0, 0, 1], shape: 'Rectangular Profile' }, { index: 1 }];
  const run = made({ ...duct, connectors });
  expect(run).toMatchObject({
    mep: { shape: 'round', diameter: 0.4, domain: 'hvac', systemType: 'Supply', a: { z: 0 } },
    connectors: [{ z: 1, shape: 'rect', system: 'Supply', connected: false }],
    pens: { contour: 6 },
  });
  expect(run?.mep).not.toHaveProperty('width');
  const upright = made({ ...duct, line: { a: [1, 1, 0], b: [1, 1, 3], diameter_m: 0.4 } });
  expect(upright?.mep?.vertical).toBe(true);
  expect(upright?.cut?.[0]).toHaveLength(25);
  expect(upright?.cut?.[0]?.[0]).toEqual({ x: 1.2, y: 1 });
  expect(made({ kind: 'beam', builtin: 'OST_PipeCurves', bbox, line: ends })).toMatchObject({
    mep: { domain: 'piping', shape: 'rect', width: 0.3 },
    pens: { contour: 7 },
  });
  const beam = made({ kind: 'beam', builtin: 'OST_StructuralFraming', bbox, rep: 'overhead' });
  expect(beam).toMatchObject({ planRep: 'overhead', object: { origin: { x: 2, y: 0.15 }, pen: 4 } });
});

test('the edges of steps are computed if Revit sends none', () => {
  const path = [
    [0, 0],
    [2, 0],
    [2, 3],
  ];
  const run = { path, width_m: 1, risers: 10, footprint: square };
  const stair = made({ kind: 'stair', stair: { runs: [run, { ...run, risers: 1 }] } });
  expect(stair?.symbol).toHaveLength(9);
  const absurd = made({ kind: 'stair', stair: { runs: [{ ...run, risers: 3e7 }] } });
  expect(absurd).toMatchObject({ symbol: [], revitStair: { runs: [{ risers: null }] } });
  expect(stair?.symbol?.slice(3, 5)).toEqual([
    {
      points: [
        { x: 2, y: 0.5 },
        { x: 2, y: -0.5 },
      ],
    },
    {
      points: [
        { x: 1.5, y: 0.5 },
        { x: 2.5, y: 0.5 },
      ],
    },
  ]);
  expect(stair?.cut).toHaveLength(2);
});

test('rotated furniture keeps its own width and depth', () => {
  const desk = { kind: 'instance', bbox: { min: [0, 0, 0], max: [0.8, 1.6, 0.7] } };
  expect(made({ ...desk, rotation_deg: 0 })?.object?.dimensions).toEqual({ x: 0.8, y: 1.6, z: 0.7 });
  expect(made({ ...desk, rotation_deg: -90 })?.object?.dimensions).toEqual({ x: 1.6, y: 0.8, z: 0.7 });
});

test.each([
  [{ kind: 'text', text_lines: ['one\r\n', 'two', ''] }, { text: 'one\n\ntwo' }],
  [
    { kind: 'text', text: { value: 'a', width_m: 0.05, align: 'center' } },
    { widthMm: 50, align: 'center' },
  ],
  [
    {
      kind: 'text',
      text: 'a',
      leader: [
        [3, 3],
        [1, 3],
      ],
    },
    {
      leader: [
        { x: 1, y: 2 },
        { x: 1, y: 3 },
        { x: 3, y: 3 },
      ],
    },
  ],
  [
    { kind: 'tag', keynote: { key: '04.2' }, tagged: [4, 'x'], orientation: 'vertical' },
    { text: '04.2', tagged: ['4'], angle: Math.PI / 2 },
  ],
  [
    { kind: 'dimension', segments: [{ text: '', value_m: 2.4, text_point: [0, 0] }] },
    { segments: [{ text: '2400' }] },
  ],
  [{ kind: 'cloud', loops: [square], revision: { sequence: 3 } }, { revision: '3' }],
  [{ kind: 'cloud', loops: [square], revision: 7 }, { revision: '7' }],
  [
    { kind: 'region', outline: square, holes: [square], fill: '#00ff00' },
    { loops: [{}, {}], fillColor: [0, 1, 0] },
  ],
])('an annotation has the text and position from Revit: %j', (record, annotation) => {
  expect(annotationOf(record)).toMatchObject(annotation);
});

test('an unknown kind is logged once', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect([made({ kind: 'portal' }), made({ kind: 'portal', id: 6 })]).toEqual([null, null]);
  expect(warn.mock.calls).toEqual([
    ['[revit] plan records of kind "portal" are not drawn yet (first: element 5, no category)'],
  ]);
});
