import { expect, test } from 'vitest';
import { Document } from '../Document';
import { Rhino } from '../Rhino';
import { catalogRecord, detailsRecord, objectRecord, panelData } from '../records';
import { idFor, seedState } from '../seed';
import { idsNamed } from '../userActions';
import { runBatch } from './runBatch';

const house = seedState();
const open = () => new Document('/House.3dm', 1, house);
const [column = '', wall = ''] = idsNamed(open(), ['C-01', 'AW-01']);
const [chair = ''] = idsNamed(open(), 'F-01');
const walls = idFor('Ground Floor::Walls');
const roofs = idFor('Ground Floor::Roofs');
const floor = idFor('Ground Floor');

/** Returns what pages see of the column, of the layer with the walls, and of the given panels. */
function seen(document: Document, ...panels: readonly string[]) {
  const { state } = document;
  const thing = state.objects.get(column);
  return {
    count: state.objects.size,
    column: thing && { ...objectRecord(state, thing), ...detailsRecord(state, thing).attributes },
    walls: catalogRecord(document, false).layers.find(({ id }) => id === walls),
    layers: state.layers.length,
    ...Object.fromEntries(panels.map((name) => [name, panelData(new Rhino(), document, name)])),
  };
}

const ids = [column];
const plane = { x: [1, 0, 0], y: [0, 1, 0] };
const named = (name: string) => expect.arrayContaining([expect.objectContaining({ name })]);

test.each<[fields: Readonly<Record<string, unknown>>, expected: object, panel?: string]>([
  [{ op: 'rh.create', kind: 'line', from: [0, 0, 0], to: [1, 0, 0] }, { count: house.objects.size + 1 }],
  [{ op: 'rh.delete', ids }, { column: undefined }],
  [{ op: 'rh.visibility', ids, hidden: true }, { column: { hidden: true } }],
  [
    { op: 'rh.attributes', ids, set: { name: 'Post', layer: roofs, color: [1, 2, 3] } },
    { column: { name: 'Post', layer_path: 'Ground Floor::Roofs', color: [1, 2, 3], color_source: 'object' } },
  ],
  [{ op: 'rh.usertext', ids, set: { Fire: 'F 90' } }, { column: { user_text: { Fire: 'F 90' } } }],
  [{ op: 'rh.match', ids, source: wall, what: 'all' }, { column: { layer: walls } }],
  [{ op: 'rh.copy_to_layer', ids, layer: roofs }, { count: house.objects.size + 1 }],
  [{ op: 'rh.group', ids }, { column: { groups: [expect.any(Number)] } }],
  [{ op: 'rh.layer.create', name: 'New Layer 1', parent: floor }, { layers: house.layers.length + 1 }],
  [
    { op: 'rh.layer.update', id: walls, visible: false, color: [9, 9, 9] },
    { walls: { visible: false, color: [9, 9, 9] } },
  ],
  [{ op: 'rh.layer.one_on', id: roofs }, { walls: { visible: false } }],
  [
    { op: 'rh.layer.match', source: roofs, targets: [walls] },
    { walls: { name: 'Walls', color: [160, 80, 60] } },
  ],
  [{ op: 'rh.layer.move', id: walls, direction: 'out' }, { walls: { path: 'Walls', parent: null } }],
  [
    { op: 'rh.layer.duplicate', id: walls, objects: true },
    { layers: house.layers.length + 1, count: expect.any(Number) },
  ],
  [{ op: 'rh.namedview.save', name: 'North' }, { named_views: named('North') }, 'named_views'],
  [{ op: 'rh.namedview.rename', index: 0, name: 'N' }, { named_views: named('N') }, 'named_views'],
  [{ op: 'rh.namedposition.save', name: 'A', ids }, { named_positions: named('A') }, 'named_positions'],
  [{ op: 'rh.layerstate.save', name: 'A' }, { layer_states: ['A'] }, 'layer_states'],
  [{ op: 'rh.linetype.create', name: 'D', pattern: '1,0.5' }, { linetypes: named('D') }, 'linetypes'],
  [{ op: 'rh.linetype.defaults' }, { linetypes: named('Hidden') }, 'linetypes'],
  [{ op: 'rh.material.update', id: idFor('Oak'), name: 'Ash' }, { materials: named('Ash') }, 'materials'],
  [{ op: 'rh.notes', text: 'Hello' }, { notes: { text: 'Hello' } }, 'notes'],
  [{ op: 'rh.doctext', remove: ['Project'] }, { document_text: [] }, 'document_text'],
  [{ op: 'rh.light.update', id: 'terrace', intensity: 2 }, { lights: [{ intensity: 2 }] }, 'lights'],
  [{ op: 'rh.sun', manual: true }, { sun: { manual: true } }, 'sun'],
  [{ op: 'rh.safeframe', enabled: true }, { safe_frame: { enabled: true } }, 'safe_frame'],
])('%j', (fields, expected, panel = 'notes') => {
  const document = open();
  const before = seen(document, panel);
  expect(runBatch(document, { operations: [fields] }, 'editor').set).not.toBeNull();
  expect(seen(document, panel)).toMatchObject(expected);
  document.undo('editor');
  expect(seen(document, panel)).toEqual(before);
});

test.each([
  [{ op: 'rh.loft', ids }, 'unsupported'],
  [{ op: 'rh.delete', ids: ['gone'] }, 'not_found'],
  [{ op: 'rh.create', kind: 'sphere', center: [0, 0, 0], radius: 0 }, 'rejected'],
  [{ op: 'rh.layer.delete', id: walls }, 'rejected'],
])('%j is refused together with the operations before it', (fields, code) => {
  const document = open();
  const operations = [{ op: 'rh.delete', ids: [wall] }, fields];
  expect(() => runBatch(document, { operations }, 'editor')).toThrow(expect.objectContaining({ code }));
  expect(document.state).toBe(house);
});

test.each([
  [{ kind: 'point', point: [1, 2, 3] }, [1, 2, 3, 1, 2, 3]],
  [{ kind: 'circle', center: [5, 0, 0], radius: 2, plane }, [3, -2, 0, 7, 2, 0]],
  [{ kind: 'arc', start: [1, 0, 0], through: [0, 1, 0], end: [-1, 0, 0] }, [-1, 0, 0, 1, 1, 0]],
  [{ kind: 'box', min: [0, 0, 0], max: [4, 3, 2.5] }, [0, 0, 0, 4, 3, 2.5]],
  [{ kind: 'sphere', center: [0, 0, 5], radius: 1 }, [-1, -1, 4, 1, 1, 6]],
  [{ kind: 'cone', center: [0, 0, 0], radius: 1, height: 4, plane }, [-1, -1, 0, 1, 1, 4]],
  [
    { kind: 'cylinder', center: [0, 0, 0], radius: 1, height: 4, plane: { x: [0, 1, 0], y: [0, 0, 1] } },
    [0, -1, -1, 4, 1, 1],
  ],
])('%j', (fields, expected) => {
  const document = open();
  const { results } = runBatch(document, { operations: [{ op: 'rh.create', ...fields }] }, 'editor');
  const [{ created: [id = ''] = [] } = {}] = results as readonly { readonly created?: readonly string[] }[];
  const thing = document.state.objects.get(id);
  const bounds = thing && objectRecord(document.state, thing).bounds;
  expect(bounds?.flat()).toEqual(expected.map((value) => expect.closeTo(value)));
});

test('extrudes a curve, and moves a block with its contents', () => {
  const document = open();
  const run = (operation: object) => runBatch(document, { operations: [operation] }, 'editor').results[0];
  const square = [
    [0, 0, 0],
    [2, 0, 0],
    [2, 2, 0],
    [0, 2, 0],
  ];
  const curve = run({ op: 'rh.create', kind: 'polyline', points: square, closed: true }) as {
    readonly created: readonly string[];
  };
  run({ op: 'rh.create', kind: 'extrude', curve: curve.created[0], vector: [0, 0, 3] });
  const last = [...document.state.objects.values()].at(-1);
  expect(last && objectRecord(document.state, last)).toMatchObject({
    type: 'Brep',
    bounds: [[0, 0, 0].map((n) => expect.closeTo(n)), [2, 2, 3].map((n) => expect.closeTo(n))],
  });
  const boundsOfChair = () => {
    const thing = document.state.objects.get(chair);
    return thing && objectRecord(document.state, thing).bounds?.[0][0];
  };
  const before = boundsOfChair() ?? Number.NaN;
  run({ op: 'rh.transform', ids: [chair], matrix: [1, 0, 0, 70, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1] });
  expect(boundsOfChair()).toBeCloseTo(before + 70);
});
