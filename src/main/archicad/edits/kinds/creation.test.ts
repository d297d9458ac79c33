import { expect, test } from 'vitest';
import type { ArchicadOp, CreatedType } from '../../../../shared/cad/archicad/operations';
import { partGuid } from '../../../../simulators/archicad/seed';
import { openForEditing, wall } from '../simulated/openForEditing';
import { testUndoAndRedo } from '../simulated/undoAndRedo';
import { createCommandByType } from './createElements';

const host = wall('IW-01');
const from = { x: 20, y: 0 };
const to = { x: 24, y: 0 };
const polygonCoordinates = [from, to, { x: 24, y: 3 }, { x: 20, y: 3 }];
const ends = { begCoordinate: from, endCoordinate: to };
const line = { coordinates: polygonCoordinates };
const ownerElementId = { guid: host };

/** The minimum data that Archicad requires for each type. */
const items: Readonly<Record<string, object>> = {
  Wall: ends,
  Column: { coordinates: from },
  Beam: ends,
  Slab: { polygonCoordinates, level: 0 },
  Roof: { polygonCoordinates, level: 6 },
  Zone: { geometry: { polygonCoordinates } },
  Door: { ownerWallId: ownerElementId, centerOffset: 0.5 },
  Window: { ownerWallId: ownerElementId, centerOffset: 1.8 },
  Object: { coordinates: { ...from, z: 0 }, libraryPartName: 'Sofa' },
  Lamp: { coordinates: { ...from, z: 2 }, libraryPartName: 'Ceiling Lamp' },
  Line: ends,
  Arc: { origin: from, radius: 2, begAngle: 0, endAngle: 1 },
  Circle: { origin: from, radius: 2 },
  PolyLine: line,
  Spline: line,
  Hatch: line,
  Text: { coordinate: from, text: 'Shed' },
  Hotspot: { coordinate: from },
  GridElement: ends,
  Stair: { baseLinePoints: [from, to] },
  Railing: line,
  CurtainWall: line,
  Shell: { polygonCoordinates },
  Mesh: { polygonCoordinates, level: 0 },
  Morph: { basePoint: { ...from, z: 0 }, size: { x: 1, y: 1, z: 1 } },
  Skylight: { ownerElementId: { guid: partGuid('roof', 'RF-01') }, position: { x: 4, y: 4 } },
  Opening: { parentElementId: ownerElementId, centerOffset: 1 },
  Worksheet: { name: 'Eaves', referenceId: 'WS-02', markerPosition: from },
  Dimension: { points: [{ at: [20, 0] }, { at: [24, 0] }], linePos: [20, -1], direction: [1, 0] },
  LevelDimension: { position: from },
  RadialDimension: { position: from },
  AngleDimension: { position: from },
  Label: { parentElementId: ownerElementId, ...ends, text: 'Plaster' },
};

const create = (kind: CreatedType, ...of: readonly object[]): ArchicadOp<'ac.create'> => ({
  op: 'ac.create',
  kind,
  items: of.map((item) => ({ ...item })),
});

// The cast is safe, because the record has no other keys.
const types = Object.keys(createCommandByType) as CreatedType[];

testUndoAndRedo({
  'an element of each type': types.map((kind) => create(kind, items[kind] ?? {})),
});

test('reports the index of each element that was not created, and lists the hosts of the others as changed', async () => {
  const { edit } = await openForEditing();
  const door = { ownerWallId: ownerElementId, centerOffset: 0.5 };
  const hostIds = [host];
  const beyond = { ...door, centerOffset: 99 };
  expect(await edit({ ...create('Door', beyond, door), hostIds })).toMatchObject({
    result: {
      ids: [host],
      created: [expect.any(String)],
      createdByOp: [[null, expect.any(String)]],
      failed: [{ id: 'new:0', message: 'The Door lies beyond its wall' }],
    },
  });
  expect(await edit({ ...create('Door', beyond), hostIds })).toMatchObject({ status: 'rejected' });

  const taken = { name: 'Eaves', referenceId: ' ws-01' };
  expect(await edit(create('Worksheet', { ...taken, referenceId: 'WS-09' }, taken))).toMatchObject({
    status: 'rejected',
    failed: [{ id: 'new:0', message: 'The ID  ws-01 is used by another worksheet. Pick another one.' }],
  });
});

test('sets what only an existing element accepts after the creation, and keeps the element if that is refused', async () => {
  const { archicad, edit } = await openForEditing();
  const post = {
    header: { id: 'F-99', layerIndex: 3 },
    modify: { dimensions: { x: 2, y: 1, z: 1 } },
    favorite: 'No such favorite',
    gdl: [{ name: 'gs_finish', value: 'Ash' }],
  };
  const { Object: sofa = {} } = items;
  expect(await edit(create('Object', { ...sofa, post }, sofa))).toMatchObject({
    result: { failed: [], warnings: ['Favorite: There is no favorite “No such favorite”'] },
  });
  const made = [...archicad.house.elements.values()].find(({ id }) => id === 'F-99');
  expect(made).toMatchObject({
    layerIndex: 3,
    kept: { gdl: { gs_finish: 'Ash' } },
    details: { dimensions: { x: 2 } },
  });
  expect(made?.details).not.toHaveProperty('post');
});

test('labels in a worksheet belong to no story', async () => {
  const { archicad, edits, file } = await openForEditing();
  const operations = [create('Label', { ...ends, text: 'Plaster', floorIndex: 1, floorInd: 1 })];
  const request = { key: 'k', label: 'Label', expected: { revision: null }, operations };
  const databaseId = partGuid('worksheet', 'view WS-01');
  expect(await edits.runArchicadOps(file, { ...request, databaseId })).toMatchObject({ status: 'ok' });
  const sent = archicad.requests.find(({ command }) => command === 'CreateLabels');
  expect(sent?.parameters).toEqual({ labelsData: [{ ...ends, text: 'Plaster' }] });
});
