import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  elementGuids,
  elementsOf,
  floorPlanGuids,
  officialCall,
  tapirCall,
} from '../../main/archicad/bridge';
import { ifcGuid } from '../geometry/ifc';
import { type Point, point, signedArea } from '../geometry/points';
import { partGuid } from './partDetails';
import { type ArchicadSimulator, startArchicadSimulator } from './startArchicadSimulator';
import { ringOf } from './values';

let simulator: ArchicadSimulator;
beforeEach(async () => {
  simulator = await startArchicadSimulator({ port: 0 });
});
afterEach(() => simulator.stop());

const wall = partGuid('wall', 'IW-02');
const door = partGuid('door', 'D-02');

const call = (name: string, parameters = {}) => tapirCall(simulator.port, name, parameters);
const boxes = async (...guids: string[]) => {
  const { boundingBoxes3D } = await officialCall(simulator.port, 'Get3DBoundingBoxes', {
    elements: elementsOf(guids),
  });
  return boundingBoxes3D as { boundingBox3D: { yMin: number; yMax: number } }[];
};

test('a wall moves its door, and comparing states finds the change', async () => {
  const { stateId } = await call('CaptureElementState', { type: 'ModificationStamp' });
  const before = await boxes(wall, door);
  const elementsWithMoveVectors = [{ elementId: { guid: wall }, moveVector: { x: 0, y: 1, z: 0 } }];
  expect(await call('MoveElements', { elementsWithMoveVectors })).toEqual({
    executionResults: [{ success: true }],
  });
  const after = await boxes(wall, door);
  after.forEach(({ boundingBox3D }, index) => {
    expect(boundingBox3D.yMax).toBeCloseTo((before[index]?.boundingBox3D.yMax ?? 0) + 1);
  });
  const changes = await call('GetElementChangesSince', { stateId });
  expect(elementGuids(changes.modifiedElements)).toEqual([wall]);
});

test('deleting a wall deletes its openings, and undo restores them', async () => {
  const before = await floorPlanGuids(simulator.port);
  await call('DeleteElements', { elements: elementsOf([wall, door]) });
  expect(await floorPlanGuids(simulator.port)).not.toContain(door);
  simulator.act('undo');
  expect(new Set(await floorPlanGuids(simulator.port))).toEqual(new Set(before));
});

test('unknown elements and commands are refused, as is every command while Archicad isn’t ready', async () => {
  const unknown = '11111111-2222-3333-4444-555555555555';
  const moveVector = { x: 1, y: 0, z: 0 };
  const elementsWithMoveVectors = [unknown, wall].map((guid) => ({ elementId: { guid }, moveVector }));
  expect(await call('MoveElements', { elementsWithMoveVectors })).toMatchObject({
    executionResults: [{ success: false }, { success: true }],
  });
  await expect(call('PaintElements')).rejects.toMatchObject({ code: 'not_registered' });
  simulator.act('dialog', { title: 'Save As' });
  await expect(call('GetStories')).rejects.toMatchObject({ code: 'user_input' });
  simulator.act('dialog', { title: null });
  simulator.act('close');
  await expect(call('GetStories')).rejects.toMatchObject({ code: 'no_project' });
});

test('clients are notified of the user’s actions', async () => {
  const heard: unknown[] = [];
  const client = createServer(async (request, response) => {
    heard.push(JSON.parse(Buffer.concat(await request.toArray()).toString()));
    response.end('{}');
  });
  await new Promise<void>((resolve) => client.listen(0, '127.0.0.1', resolve));
  const { port } = client.address() as AddressInfo;
  await call('SetElementNotificationClient', {
    host: '127.0.0.1',
    port,
    notifyOnModificationOfAnElement: true,
    notifyOnProjectEvents: true,
  });
  simulator.act('move', { ids: ['IW-02'], by: [1, 0] });
  simulator.act('save');
  await vi.waitFor(() => expect(heard).toHaveLength(2));
  expect(heard).toMatchObject([
    { changedElements: [{ elementId: { guid: wall.toLowerCase() } }] },
    { projectEvent: { event: 'Save' } },
  ]);
  client.closeAllConnections();
  client.close();
});

test('a wall with a door can be created, changed and copied, and invalid positions are refused', async () => {
  const a = { x: 20, y: 0 };
  const b = { x: 25, y: 0 };
  const wallsData = [
    { begCoordinate: a, endCoordinate: b, thickness: 0.2, height: 3 },
    { begCoordinate: a, endCoordinate: a },
  ];
  const made = await call('CreateWalls', { wallsData });
  expect(made.elements).toMatchObject([{ elementId: {} }, { error: { message: 'The Wall has no length' } }]);
  const [guid = ''] = elementGuids(made.elements);
  const doorsData = [{ ownerWallId: { guid }, centerOffset: 2 }, { centerOffset: 2 }];
  const doors = await call('CreateDoors', { doorsData });
  expect(doors.elements).toMatchObject([{ elementId: {} }, { error: {} }]);

  const wallsWithDetails = [{ elementId: { guid }, thickness: 0.3 }];
  await call('ModifyWalls', { wallsWithDetails });
  const { detailsOfElements } = await call('GetDetailsOfElements', { elements: elementsOf([guid]) });
  // The door divides the plan of the wall into two polygons.
  expect(detailsOfElements).toMatchObject([
    { details: { begThickness: 0.3, height: 3 }, floorPlanPolygons: [{}, {}] },
  ]);

  const { copiesOfElements } = await call('MultiplyElements', {
    elements: elementsOf([guid]),
    numberOfCopies: 2,
    moveVector: { x: 0, y: 5, z: 0 },
  });
  expect(copiesOfElements).toMatchObject([{ elements: [{}, {}] }]);
  const openings = [...simulator.house.elements.values()].filter(({ type }) => type === 'Door');
  expect(openings.filter(({ details }) => details.centerOffset === 2)).toHaveLength(3);
});

test('a zone that Archicad finds by itself reaches into the corners between its walls', async () => {
  const corners = [point(20, 0), point(24, 0), point(24, 3), point(20, 3)];
  const wallsData = corners.map((begCoordinate, index) => ({
    begCoordinate,
    endCoordinate: corners[(index + 1) % corners.length],
    thickness: 0.2,
    referenceLineLocation: 'Center',
  }));
  await call('CreateWalls', { wallsData });
  await call('CreateZones', { zonesData: [{ geometry: { referencePosition: point(21, 1) } }] });
  const zone = [...simulator.house.elements.values()].findLast(({ type }) => type === 'Zone');
  const outline = ringOf(zone?.details.polygonOutline);
  expect(outline).toHaveLength(4);
  expect(signedArea(outline)).toBeCloseTo(3.8 * 2.8, 3);
});

/** Creates an element, and returns the primitives of one type in Archicad's drawing of it. */
const drawn = async (command: string, list: string, item: object, kind: string) => {
  const { elements } = await call(command, { [list]: [item] });
  const { drawingPrimitivesOfElements } = await call('GetDrawingPrimitivesOfElements', { elements });
  const [{ primitives }] = drawingPrimitivesOfElements as [
    { primitives: { type: string; c1: Point; c2: Point }[] },
  ];
  return primitives.filter(({ type }) => type === kind);
};

test.each([
  [
    { oSide: true, reflected: true },
    { x: 21.5, y: 0.1 },
  ],
  [
    { oSide: true, reflected: false },
    { x: 22.5, y: 0.1 },
  ],
  [
    { oSide: false, reflected: false },
    { x: 21.5, y: -0.1 },
  ],
  [
    { oSide: false, reflected: true },
    { x: 22.5, y: -0.1 },
  ],
])('a door with %j is hinged at %j', async (flags, { x, y }) => {
  const ends = { begCoordinate: { x: 20, y: 0 }, endCoordinate: { x: 25, y: 0 } };
  const made = await call('CreateWalls', {
    wallsData: [{ ...ends, thickness: 0.2, referenceLineLocation: 'Center' }],
  });
  const [guid = ''] = elementGuids(made.elements);
  const door = { ownerWallId: { guid }, centerOffset: 2, width: 1, ...flags };
  const [swing] = await drawn('CreateDoors', 'doorsData', door, 'Arc');
  expect(swing).toMatchObject({ orig: { x: expect.closeTo(x), y: expect.closeTo(y) } });
});

test('texts, stairs, openings and skylights are drawn as requested', async () => {
  const text = { coordinate: { x: 20, y: 0 }, text: 'Note', height: 5 };
  expect(await drawn('CreateTexts', 'textsData', text, 'Text')).toMatchObject([{ heightMM: 5 }]);

  const baseLinePoints = [point(20, 0), point(23, 0), point(23, 3)];
  const stair = { baseLinePoints, flightWidth: 1, numberOfRisers: 16 };
  const treads = await drawn('CreateStairs', 'stairsData', stair, 'Line');
  const isAcross = ({ c1, c2 }: { c1: Point; c2: Point }) => Math.abs(c1.y - c2.y) < 1e-6;
  expect(treads.filter(isAcross).length).toBeGreaterThan(5);
  expect(treads.filter((line) => !isAcross(line)).length).toBeGreaterThan(5);

  const at = { x: 5, y: 4, z: 0.9 };
  const hole = { parentElementId: { guid: partGuid('slab', 'S-11') }, point: at };
  expect(await drawn('PlaceOpenings', 'openingsData', hole, 'Poly')).toHaveLength(1);
  const roof = [...simulator.house.elements.values()].find(({ type }) => type === 'Roof');
  const skylight = { ownerElementId: { guid: roof?.guid }, anchorPosition: at };
  expect(await drawn('CreateSkylights', 'skylightsData', skylight, 'Poly')).toHaveLength(1);
});

test('a beam with an arc angle is curved', async () => {
  const beam = { begCoordinate: point(20, 0), endCoordinate: point(24, 0), width: 0.2, arcAngle: Math.PI };
  const [guid = ''] = elementGuids((await call('CreateBeams', { beamsData: [beam] })).elements);
  const [box] = await boxes(guid);
  expect(box?.boundingBox3D.yMin).toBeCloseTo(-2.1);
});

test('a dimension follows the wall that it measures', async () => {
  const elements = elementsOf([partGuid('dimension', 'DM-02')]);
  const measured = async () => (await call('GetDimensionData', { elements })).dimensionsData;
  expect(await measured()).toMatchObject([{ witnessPoints: [{}, { dimensionValue: 12 }] }]);
  simulator.act('change', { ids: ['AW-03'], details: { begCoordinate: { x: 13, y: 0 } } });
  expect(await measured()).toMatchObject([{ witnessPoints: [{}, { dimensionValue: 13 }] }]);
});

test('moving a wall changes the section and the exported model', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'simulated-'));
  const ifcFilePath = join(folder, 'House.ifc');
  const [section] = (await call('GetDatabases', { types: ['Section'] })).databases as {
    databaseId: object;
  }[];
  const shown = async () => {
    await call('IFCFileOperation', { method: 'save', ifcFilePath });
    const { elements } = await call('GetDrawingPrimitivesOfDatabase', { databaseId: section?.databaseId });
    return [readFileSync(ifcFilePath, 'utf8'), JSON.stringify(elements)];
  };
  const before = await shown();
  expect(before[0]).toContain(`IFCWALL('${ifcGuid(wall)}'`);
  simulator.act('move', { ids: ['AW-01'], by: [0, 1] });
  const after = await shown();
  expect(after[0]).not.toBe(before[0]);
  expect(after[1]).not.toBe(before[1]);
  rmSync(folder, { recursive: true });
});

test('splitting a wall moves the openings behind the cut to the new piece', async () => {
  const cut = { begCoordinate: { x: 7, y: 7 }, endCoordinate: { x: 7, y: 9 } };
  const elements = elementsOf([partGuid('wall', 'AW-01')]);
  const { piecesOfElements } = await call('SplitElements', { elements, splitLine: cut });
  const [pieces] = piecesOfElements as { elements: unknown }[];
  const [first, second = ''] = elementGuids(pieces?.elements);
  expect(first).toBe(partGuid('wall', 'AW-01'));
  const far = simulator.house.elements.get(partGuid('window', 'W-02'));
  expect(far?.details).toMatchObject({ ownerElementId: { guid: second }, centerOffset: expect.closeTo(2.4) });
  const miss = { begCoordinate: { x: 50, y: 7 }, endCoordinate: { x: 50, y: 9 } };
  expect(await call('SplitElements', { elements, splitLine: miss })).toMatchObject({
    piecesOfElements: [{ error: {} }],
  });
});

test('a fillet connects two walls with a curved one', async () => {
  const wallsData = [
    { begCoordinate: { x: 20, y: 0 }, endCoordinate: { x: 25, y: 0 } },
    { begCoordinate: { x: 25, y: 0 }, endCoordinate: { x: 25, y: 5 } },
  ];
  const [one, other] = elementGuids((await call('CreateWalls', { wallsData })).elements);
  const elementPairs = [{ elementId1: { guid: one }, elementId2: { guid: other }, radius: 1 }];
  const { connectingElements } = await call('FilletElements', { elementPairs });
  const [round = ''] = elementGuids(connectingElements);
  const { begCoordinate, endCoordinate, arcAngle } = simulator.house.elements.get(round)?.details ?? {};
  expect([begCoordinate, endCoordinate, arcAngle]).toEqual([
    { x: expect.closeTo(24), y: expect.closeTo(0) },
    { x: expect.closeTo(25), y: expect.closeTo(1) },
    expect.closeTo(Math.PI / 2),
  ]);
});

test('a real project is never overwritten by a simulated one', () => {
  const folder = mkdtempSync(join(tmpdir(), 'simulated-'));
  const path = join(folder, 'Real.pln');
  writeFileSync(path, 'ROF FDB and a building');
  expect(() => simulator.act('rename', { path })).toThrow('real project');
  expect(readFileSync(path, 'utf8')).toBe('ROF FDB and a building');
  rmSync(folder, { recursive: true });
});
