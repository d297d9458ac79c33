import { expect, test, vi } from 'vitest';
import type { PlanElement } from '../../../../../shared/cad/plan';
import { at } from '../../../../plans/testing/house';
import { planElement, planWall } from '../../../../plans/testing/planOf';
import { refusedEdit } from '../../../kit/edits/outcome';
import type { ArchicadToolSpec } from '../../editorTypes';
import { ToolHand } from '../testing/ToolHand';
import { stairTool } from './paths';
import { polylineTool } from './polyline';
import { roofTool } from './roof';
import { slabTool } from './slab';
import { worksheetTool } from './worksheet';
import { zoneTool } from './zone';

const NUMBERED: NonNullable<PlanElement['zone']> = {
  name: 'Bath',
  number: '09',
  category: null,
  stamp: at(20, 20),
  stampAngle: 0,
  outline: [at(19, 19), at(21, 19), at(21, 21)],
  holes: [],
};

type Point = readonly [x: number, y: number];

const A: Point = [0, 0];
const B: Point = [4, 0];
const C: Point = [4, 3];

const wall = (guid: string, a: Point, b: Point) => planWall(guid, at(...a), at(...b), { width: 0.2 });
/** A room of 5.8 by 3.8 metres. */
const ROOM = [
  wall('s', [-0.1, 0], [6.1, 0]),
  wall('e', [6, -0.1], [6, 4.1]),
  wall('n', [6.1, 4], [-0.1, 4]),
  wall('w', [0, 4.1], [0, -0.1]),
];

function draw(tool: ArchicadToolSpec, method: string | undefined, ...steps: readonly (Point | string)[]) {
  const hand = new ToolHand(ROOM);
  hand.take(tool, method);
  for (const step of steps) {
    if (typeof step === 'string') hand.key(step);
    else hand.click(step);
  }
  return hand;
}

/** Returns the points as pairs of coordinates. */
const pointsOf = (list: readonly { x: number; y: number }[]) => list.map(({ x, y }) => [x, y]);

test.each<[string, ArchicadToolSpec, (Point | string)[], string, Point[]]>([
  [
    'a click on the first corner closes a slab',
    slabTool,
    [A, B, C, [0.05, 0]],
    'polygonCoordinates',
    [A, B, C, A],
  ],
  ['Enter closes a slab', slabTool, [A, B, 'Enter', C, 'Enter'], 'polygonCoordinates', [A, B, C, A]],
  [
    'a corner that is clicked twice counts once',
    slabTool,
    [A, A, B, C, 'Enter'],
    'polygonCoordinates',
    [A, B, C, A],
  ],
  ['a double click ends a polyline', polylineTool, [A, B, C, C], 'coordinates', [A, B, C]],
  ['a click on the first point closes a polyline', polylineTool, [A, B, C, A], 'coordinates', [A, B, C, A]],
  ['a stair is never closed', stairTool, [A, B, C, A, 'Enter'], 'baseLinePoints', [A, B, C, A]],
])('%s', (_, tool, steps, key, points) => {
  const hand = draw(tool, undefined, ...steps);
  expect(hand.created).toHaveLength(1);
  expect(pointsOf(hand.lastMade[key])).toEqual(points);
});

test('a typed length closes a slab only if it ends on the first corner', () => {
  const hand = new ToolHand();
  hand.take(slabTool);
  hand.click(A);
  const type = (towards: Point, length: string) => {
    hand.move(...towards);
    hand.key(...length, 'Enter');
  };
  type([1, 0], '3000');
  type([3, 1], '50');
  // The last corner is 5 px from the first one.
  type([0, 0.05], '3000');
  expect(hand.created).toEqual([]);
  type([0, 0], '50');
  const corners = pointsOf(hand.lastMade.polygonCoordinates).flat();
  expect(corners).toEqual([0, 0, 3, 0, 3, 0.05, 0, 0.05, 0, 0].map((value) => expect.closeTo(value)));
});

test('an outline can contain tangential arcs, and one without an area is refused', () => {
  const hand = draw(slabTool, 'polygon', 'a', A, B, [6, 2], 'Enter');
  expect(hand.lastMade.polygonArcs).toEqual([
    { begIndex: 1, endIndex: 2, arcAngle: expect.closeTo(Math.PI / 2) },
  ]);
  hand.click([0, 0], [1, 1], [2, 2]);
  hand.key('Enter');
  expect(hand.created).toHaveLength(1);
  expect(hand.store.getState().toolUi?.warning).toBe('The outline has no area');
});

test('the magic wand traces the outline of a room along the faces of its walls', () => {
  const hand = draw(slabTool, 'wand', [9, 9]);
  expect(hand.store.getState().toolUi?.warning).toBe('No enclosed space here for the magic wand');
  hand.click([3, 2]);
  const corners = pointsOf(hand.lastMade.polygonCoordinates.slice(1));
  expect(corners.toSorted().flat()).toEqual(
    [0.1, 0.1, 0.1, 3.9, 5.9, 0.1, 5.9, 3.9].map((value) => expect.closeTo(value)),
  );
});

test('a roof rises from its pivot line, whatever the direction in which that was drawn', () => {
  const hand = draw(roofTool, 'singlePlane', B, A, A, B, C, 'Enter');
  expect(hand.lastMade).toMatchObject({
    pivotLine: { begCoordinate: at(...A), endCoordinate: at(...B) },
    angle: Math.PI / 6,
  });
});

test('the prompt changes immediately with the geometry method and with the active view', () => {
  const hand = draw(slabTool, 'polygon');
  const choose = (method: string) => hand.store.getState().setDrawSettings('slab', { method, values: {} });
  choose('rectangle');
  expect(hand.hint).toBe('Click the first corner · Esc cancels');
  hand.click(A);
  expect(hand.hint).toBe(
    'Click the opposite corner · type the horizontal side, then the other · Esc cancels',
  );
  const upper = { id: 'plan:1', kind: 'plan', title: 'Upper', story: 1 } as const;
  hand.store.getState().openView(upper);
  expect(hand.store.getState().toolUi?.phase).toBe('start');
});

test('hidden elements bound no room and catch no click, but their zone numbers stay in use', () => {
  const hand = new ToolHand([...ROOM, planElement('Zone', 'Z', { layer: 2, zone: NUMBERED })]);
  const state = hand.store.getState();
  state.toggleLayer(2);
  hand.take(zoneTool);
  hand.click([3, 2]);
  expect(hand.lastMade.numberStr).toBe('10');
  const deletion = { id: '1', label: '', createdAt: 0, databaseId: null, revision: null };
  state.addSent({ ...deletion, spec: { op: 'ac.delete' }, ids: ['s'] });
  hand.click([3, 2]);
  expect(hand.created).toHaveLength(1);
  state.changeSnaps({ off: false });
  hand.take(slabTool, 'rectangle');
  hand.click([3.4, 0.03], [4.4, 2.3]);
  expect(hand.lastMade.polygonCoordinates[0]).toEqual(at(3.4, 0.03));
});

test('zones are created inside enclosing walls, and their numbers continue the existing ones', () => {
  const hand = new ToolHand([...ROOM, planElement('Zone', 'Z', { zone: NUMBERED })]);
  hand.take(zoneTool);
  hand.click([9, 9], [3, 2], [3, 2.5]);
  expect(hand.created.map(({ items }) => items[0])).toMatchObject([
    { name: 'Zone', numberStr: '10', geometry: { referencePosition: at(3, 2) } },
    { numberStr: '11' },
  ]);
  hand.store.getState().setDrawSettings('zone', { method: 'auto', values: { numberStr: '40' } });
  hand.click([3, 2], [3, 2.5]);
  hand.tools.stop('exit');
  hand.tools.start(zoneTool);
  hand.click([3, 2]);
  expect(hand.created.slice(2).map(({ items }) => items[0]?.numberStr)).toEqual(['40', '41', '42']);
});

test('a worksheet is created after its marker is placed, and only with an unused ID', async () => {
  const hand = new ToolHand([], {
    databases: [{ databaseId: 'd', kind: 'Worksheet', name: 'Detail', referenceId: 'W-01' }],
  });
  hand.take(worksheetTool, 'rectangle', { referenceId: 'W-01' });
  hand.click(A, C, [5, 5]);
  expect(hand.store.getState().toolUi).toMatchObject({
    phase: 'marker',
    warning: 'The ID W-01 is used by another worksheet. Pick another one.',
  });
  hand.store
    .getState()
    .setDrawSettings('worksheet', { method: 'rectangle', values: { referenceId: 'W-05' } });
  hand.click([6, 5]);
  expect(hand.lastMade).toMatchObject({
    referenceId: 'W-05',
    markerPosition: at(6, 5),
    position: at(2, 1.5),
  });
  const nextId = () => hand.store.getState().drawSettings.worksheet?.values.referenceId;
  expect(nextId()).toBe('W-06');
  await vi.waitFor(() =>
    expect(hand.store.getState().canvasNotice?.text).toMatch(/^Worksheet W-05 starts empty/),
  );
  // The ID of a worksheet that Archicad did not create becomes available again.
  hand.outcome = refusedEdit('No');
  hand.click(A, C, [5, 5]);
  expect(nextId()).toBe('W-07');
  await vi.waitFor(() => expect(nextId()).toBe('W-06'));
});
