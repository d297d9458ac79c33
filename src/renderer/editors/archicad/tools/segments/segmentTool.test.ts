import { toast } from 'sonner';
import { expect, test, vi } from 'vitest';
import { at } from '../../../../plans/testing/house';
import { planElement } from '../../../../plans/testing/planOf';
import { splineTool } from '../drafting/spline';
import { polylineTool } from '../outlines/polyline';
import { slabTool } from '../outlines/slab';
import { ToolHand } from '../testing/ToolHand';
import { beamTool } from './beam';
import { lineTool } from './line';
import { wallTool } from './wall';

type Point = readonly [x: number, y: number];

const A: Point = [0, 0];
const B: Point = [4, 0];
const C: Point = [4, 3];

/** Returns the start and end of each new element. */
const runsOf = ({ created }: ToolHand) =>
  created.map(({ items }) =>
    items.map(({ begCoordinate, endCoordinate }) => [begCoordinate, endCoordinate].flatMap(pointOf)),
  );
const pointOf = (point: unknown) =>
  Object.values(point as { x: number; y: number }).map((value) => value + 0);

test.each<[string, string, (hand: ToolHand) => void, number[][]]>([
  [
    'Enter ends a chain',
    'chain',
    (hand) => [hand.click(A, B, C), hand.key('Enter')],
    [
      [0, 0, 4, 0],
      [4, 0, 4, 3],
    ],
  ],
  [
    'a double click ends a chain',
    'chain',
    (hand) => hand.click(A, B, C, C),
    [
      [0, 0, 4, 0],
      [4, 0, 4, 3],
    ],
  ],
  [
    'a click on the first point closes a chain',
    'chain',
    (hand) => hand.click(A, B, C, [0.05, 0]),
    [
      [0, 0, 4, 0],
      [4, 0, 4, 3],
      [4, 3, 0, 0],
    ],
  ],
  [
    'Backspace removes the last point',
    'chain',
    (hand) => [hand.click(A, B, [9, 9]), hand.key('Backspace'), hand.click(C), hand.key('Enter')],
    [
      [0, 0, 4, 0],
      [4, 0, 4, 3],
    ],
  ],
  ['two clicks draw a single wall', 'single', (hand) => hand.click(A, B), [[0, 0, 4, 0]]],
  [
    'a length can be typed',
    'single',
    (hand) => [hand.click(A), hand.move(7, 0), hand.key('2', '4', '0', '0', 'Enter')],
    [[0, 0, 2.4, 0]],
  ],
  [
    'the depth of a rotated rectangle can be typed',
    'rotatedRect',
    (hand) => [hand.click(A, B), hand.move(1, 1), hand.key('2', 'm', 'Enter')],
    [
      [0, 0, 0, 2],
      [0, 2, 4, 2],
      [4, 2, 4, 0],
      [4, 0, 0, 0],
    ],
  ],
  [
    'a typed length that ends beside the first point does not close a chain',
    'chain',
    (hand) => [
      hand.click(A, [3, 0], [3, 0.05]),
      hand.move(0, 0.05),
      hand.key('3', '0', '0', '0', 'Enter', 'Enter'),
    ],
    [
      [0, 0, 3, 0],
      [3, 0, 3, 0.05],
      [3, 0.05, 0, 0.05],
    ],
  ],
  [
    'a length can be typed, and a click sets the direction',
    'single',
    (hand) => [hand.click(A), hand.key('2', '4', '0', '0'), hand.click([0, 7])],
    [[0, 0, 0, 2.4]],
  ],
  [
    'a rectangle is drawn clockwise from its first corner',
    'rectangle',
    (hand) => hand.click(A, C),
    [
      [0, 0, 0, 3],
      [0, 3, 4, 3],
      [4, 3, 4, 0],
      [4, 0, 0, 0],
    ],
  ],
  [
    'the sides of a rectangle can be typed, the horizontal one first, and Escape takes it back',
    'rectangle',
    (hand) => {
      hand.click(A);
      hand.move(-1, 1);
      hand.key('7', 'm', 'Enter');
      hand.tools.escape();
      hand.key('4', 'm', 'Enter', '3', 'm', 'Enter');
    },
    [
      [0, 0, -4, 0],
      [-4, 0, -4, 3],
      [-4, 3, 0, 3],
      [0, 3, 0, 0],
    ],
  ],
  [
    'a typed side of a rectangle leaves the other one to the pointer',
    'rectangle',
    (hand) => [hand.click(A), hand.key('4', 'm'), hand.click([1, 3])],
    [
      [0, 0, 0, 3],
      [0, 3, 4, 3],
      [4, 3, 4, 0],
      [4, 0, 0, 0],
    ],
  ],
  [
    'a rotated rectangle is drawn from its base',
    'rotatedRect',
    (hand) => hand.click(A, [2, 2], [0, 2]),
    [
      [0, 0, -1, 1],
      [-1, 1, 1, 3],
      [1, 3, 2, 2],
      [2, 2, 0, 0],
    ],
  ],
])('walls: %s', (_, method, draw, expected) => {
  const hand = new ToolHand();
  hand.take(wallTool, method);
  draw(hand);
  expect(runsOf(hand)).toEqual([expected]);
  expect(hand.created[0]?.ghost).toHaveLength(expected.length);
  expect(hand.hint).toMatch(/^Enter First Node of Wall\.$|· Esc cancels$/);
});

test.each([
  ['single walls that meet', 'single', [A, A, B, B, C], 2],
  ['a wall that starts where a double click has just ended a chain', 'chain', [A, B, B, B, C, C], 2],
  [
    'a chain that a double click closes, and another one',
    'chain',
    [A, B, C, A, A, [7, 0], [9, 0], [9, 0]],
    2,
  ],
] satisfies [string, string, Point[], number][])('quick clicks draw %s', (_, method, points, count) => {
  const hand = new ToolHand();
  hand.take(wallTool, method);
  hand.click(...points);
  expect(runsOf(hand)).toHaveLength(count);
  expect(runsOf(hand).at(-1)).toHaveLength(1);
});

test('an arc around a centre can exceed a half circle, and is sent to Archicad counterclockwise', () => {
  const hand = new ToolHand();
  hand.take(wallTool, 'arcCentre');
  hand.click(A, [1, 0]);
  for (const [x, y] of [
    [0, -1],
    [-1, -0.1],
    [-0.1, 1],
  ] as const)
    hand.move(x, y);
  hand.click([0, 5]);
  expect(runsOf(hand)[0]?.[0]?.map(Math.round)).toEqual([0, 1, 1, 0]);
  expect(hand.created[0]?.items[0]).toMatchObject({ arcAngle: expect.closeTo(1.5 * Math.PI), flipped: true });
});

test('a chain can continue with a tangential arc, except for its first piece', () => {
  const hand = new ToolHand();
  hand.take(beamTool);
  hand.key('a');
  hand.click(A, B, [6, 2]);
  hand.key('Enter');
  const [first, second] = hand.created[0]?.items ?? [];
  expect(first?.arcAngle).toBeUndefined();
  expect(second?.arcAngle).toBeCloseTo(Math.PI / 2);
});

test('going on to another tool keeps walls and lines that stand by themselves, but no half-drawn slab', () => {
  const hand = new ToolHand();
  for (const tool of [wallTool, polylineTool, splineTool, slabTool]) {
    hand.take(tool);
    hand.click(A, B, C);
  }
  hand.take(wallTool);
  hand.click(A, B);
  hand.tools.finish();
  expect(hand.created.map(({ kind, items }) => [kind, items.length])).toEqual([
    ['Wall', 2],
    ['PolyLine', 1],
    ['Spline', 1],
    ['Wall', 1],
  ]);
});

test('Escape cancels the chain, then ends the tool and selects the new elements', async () => {
  const hand = new ToolHand();
  hand.take(lineTool);
  hand.click(A, B);
  hand.key('Enter');
  await Promise.resolve();
  hand.click(A, B, C);
  hand.tools.escape();
  expect(hand.created).toHaveLength(1);
  expect(hand.store.getState().drawTool).toBe('line');
  await vi.waitFor(() => expect(hand.placed.getState().ids).toEqual(['new 0']));
  hand.tools.escape();
  expect(hand.store.getState()).toMatchObject({ drawTool: null, selected: ['new 0'] });
});

test('an element that Archicad places after the tool has ended is selected, unless the user has selected others', async () => {
  for (const chosen of [['earlier'], ['other']]) {
    const hand = new ToolHand();
    hand.store.getState().setSelected(['earlier']);
    hand.take(lineTool);
    hand.click(A, B);
    hand.key('Enter');
    hand.tools.escape();
    expect(hand.store.getState()).toMatchObject({ drawTool: null, selected: ['earlier'] });
    hand.store.getState().setSelected(chosen);
    await new Promise(setImmediate);
    expect(hand.store.getState().selected).toEqual(chosen[0] === 'other' ? chosen : ['new 0']);
  }
});

test('a wall is sent with only the chosen settings, and drawn with its final thickness', () => {
  const hand = new ToolHand();
  const details = { begThickness: 0.2, referenceLineLocation: 'Outside', flipped: false };
  hand.store.getState().setToolDefaults({ wall: { layerIndex: 3, details } });
  hand.take(wallTool, 'single', { structure: 'composite:C1', topLink: '1', height: 2.5, thickness: null });
  hand.click(A, B);
  const [wall] = hand.created;
  expect(JSON.parse(JSON.stringify(wall?.items[0]))).toEqual({
    begCoordinate: at(0, 0),
    endCoordinate: at(4, 0),
    floorIndex: 0,
    flipped: false,
    height: 2.5,
    structureType: 'Composite',
    compositeId: { guid: 'C1' },
    post: { modify: { relativeTopStory: 1 } },
  });
  const ys = wall?.ghost
    .flatMap((shape) => (shape.kind === 'poly' ? shape.rings.flat() : []))
    .map(({ y }) => y);
  expect([Math.min(...(ys ?? [])), Math.max(...(ys ?? []))]).toEqual([-0.2, 0]);
});

test('a wall snaps to the end of another one, and the user is told if Archicad will not join them', () => {
  const showMessage = vi.spyOn(toast, 'message').mockReturnValue('');
  const geometry = { a: at(0, 0), b: at(0, 5), z: 0, width: 0.3, left: 0.15, right: 0.15, flipped: false };
  const layer = (index: number, intersectionGroup: number) => ({
    guid: `${index}`,
    index,
    name: '',
    hidden: false,
    intersectionGroup,
  });
  const hand = new ToolHand([planElement('Wall', 'W', { layer: 1, wall: geometry })], {
    layers: [layer(1, 1), layer(2, 2)],
  });
  hand.take(wallTool, 'single', { layerIndex: 2 });
  hand.click([0.06, 5.03], B);
  expect(runsOf(hand)).toEqual([[[0, 5, 4, 0]]]);
  expect(showMessage.mock.calls).toEqual([[expect.stringContaining('will not join these walls')]]);
});

test('a wall ends on the reference line of another wall, even if its face or a corner is closer', () => {
  const wall = (name: string, a: Point, b: Point) => {
    const geometry = { a: at(...a), b: at(...b), z: 0, width: 0.1, left: 0.05, right: 0.05, flipped: false };
    return planElement('Wall', name, { wall: geometry });
  };
  // Inner corner of the room, which is aligned with the face of the wall.
  const corner = planElement('Line', 'L', { line: { pen: 1, begin: at(0.05, 0.05), end: at(0.05, 3) } });
  const hand = new ToolHand([wall('south', [0, 0], [10, 0]), wall('north', [0, 4], [10, 5]), corner]);
  hand.store.getState().changeSnaps({ off: false });
  hand.take(wallTool, 'single');
  hand.click([3, 0.04], [3.01, 4.34]);
  expect(runsOf(hand)).toEqual([[[3, 0, 3, 4.3]]]);
});

test('walls that were begun can be completed after Archicad has ended, and then the tool ends', () => {
  const hand = new ToolHand();
  hand.take(wallTool, 'chain');
  hand.click(A, B);
  hand.setLive({ state: 'offline' });
  hand.click(C);
  hand.key('Enter');
  expect(runsOf(hand)).toEqual([
    [
      [0, 0, 4, 0],
      [4, 0, 4, 3],
    ],
  ]);
  expect(hand.tools.active()).toBeNull();
});

test('a typed length that is too short for a wall is explained, and the wall can be continued', () => {
  const message = vi.spyOn(toast, 'message');
  const hand = new ToolHand();
  hand.take(wallTool, 'single');
  hand.click(A);
  hand.move(4, 0);
  hand.key('9', 'Enter');
  expect(message).toHaveBeenCalledWith(
    'A wall must be at least 10 mm long. Numbers are in mm: type 9m for metres.',
    expect.anything(),
  );
  hand.key('9', ',', '5', 'Enter');
  expect(message).toHaveBeenLastCalledWith(
    'Lengths are in mm: type 9.5m for metres, or 9.5mm',
    expect.anything(),
  );
  hand.key('m', 'Enter');
  expect(runsOf(hand)).toEqual([[[0, 0, 9.5, 0]]]);
});

test('a click that would end an arc where it starts is ignored', () => {
  const hand = new ToolHand();
  hand.take(wallTool, 'arcCentre');
  hand.click([0, 0], [2, 0], [2, 0.01]);
  expect(hand.created).toEqual([]);
  hand.click([0, 2]);
  expect(hand.created).toHaveLength(1);
});
