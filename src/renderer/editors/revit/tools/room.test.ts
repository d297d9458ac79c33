import { expect, test } from 'vitest';
import type { PlanElement } from '../../../../shared/cad/plan';
import { signedArea } from '../../../../shared/geometry/rings';
import { at } from '../../../plans/testing/house';
import { planElement } from '../../../plans/testing/planOf';
import { roomTools } from './room';
import { ToolHand } from './testing/ToolHand';
import { straightWall } from './testing/walls';

const { room: roomTool, space: spaceTool } = roomTools;
if (!roomTool || !spaceTool) throw new Error('There are two');

/** Walls that enclose an area of 4 by 3 metres. */
const walls = (toX = 4.1): readonly PlanElement[] => [
  straightWall('1', at(-0.1, -0.1), at(4.1, -0.1)),
  straightWall('2', at(4.1, -0.1), at(4.1, 3.1)),
  straightWall('3', at(toX, 3.1), at(-0.1, 3.1)),
  straightWall('4', at(-0.1, 3.1), at(-0.1, -0.1)),
];

const roomIn = (category: 'revit:room' | 'revit:space') =>
  planElement('Zone', '7', {
    zone: {
      name: 'Bath',
      number: '101',
      category,
      stamp: at(1, 1),
      stampAngle: 0,
      outline: [at(0, 0), at(4, 0), at(4, 3), at(0, 3)],
      holes: [],
    },
  });

const numbersOf = (hand: ToolHand) => hand.created.map(({ ops }) => ops[0]?.data.number);
const warning = (hand: ToolHand) => hand.store.getState().toolUi?.warning;

test('a room is created between walls, but not outside or on a wall', () => {
  const hand = new ToolHand(walls());
  hand.take(roomTool, { ROOM_NAME: 'Hall', ROOM_NUMBER: '101', ROOM_UPPER_OFFSET: 2.60004 });
  hand.click([4.1, 1], [9, 9]);
  expect(warning(hand)).toBe('Room is not in a properly enclosed region');
  expect(hand.created).toHaveLength(0);
  hand.click([2, 1]);
  expect(hand.created).toMatchObject([{ label: 'Create Room 101', tool: 'room', dependsOn: [] }]);
  expect(hand.created[0]?.ops).toMatchObject([
    {
      kind: 'Room',
      count: 1,
      data: {
        point: [2, 1],
        level: { id: 10 },
        name: 'Hall',
        number: '101',
        parameters: { ROOM_UPPER_LEVEL: { id: 10 }, ROOM_UPPER_OFFSET: 2.6, ROOM_LOWER_OFFSET: 0 },
      },
      expected: { class: 'Room', room: { enclosed: true } },
    },
  ]);
  const [outline] = hand.created[0]?.ghost ?? [];
  expect(outline?.kind === 'poly' && Math.abs(signedArea(outline.rings[0] ?? []))).toBeCloseTo(12, 6);
  hand.click([2, 2]);
  expect(numbersOf(hand)).toEqual(['101', '102']);
});

test("a room can't be placed while there is a gap in its walls", () => {
  const hand = new ToolHand(walls(3.5));
  hand.take(roomTool);
  hand.click([2, 1]);
  expect(hand.created).toHaveLength(0);
  const { plan, setPlan } = hand.store.getState();
  if (plan) setPlan({ ...plan, elements: walls() }, null);
  hand.click([2, 1]);
  expect(hand.created).toHaveLength(1);
});

test("a distant wall doesn't prevent placing a room, and a missing number is filled in", () => {
  const hand = new ToolHand([...walls(), straightWall('5', at(6000, 6000), at(6003, 6000))]);
  hand.take(roomTool, { ROOM_NUMBER: '' });
  hand.click([6001, 6001], [2, 1]);
  expect(numbersOf(hand)).toEqual(['1']);
});

test('a separation line closes a room in any language of Revit', () => {
  const points = [at(3.5, 3.1), at(4.1, 3.1)];
  const hand = new ToolHand([
    ...walls(3.5),
    planElement('Line', '5', { category: '<Raumtrennung>', symbol: [{ points, closed: false }] }),
  ]);
  hand.store
    .getState()
    .setCatalog({ categories: [{ builtin: 'OST_RoomSeparationLines', name: '<Raumtrennung>' }] });
  hand.take(roomTool);
  hand.click([2, 1]);
  expect(hand.created).toHaveLength(1);
});

test('placing a room in an occupied region shows a warning, and spaces are independent of rooms', () => {
  const hand = new ToolHand([...walls(), roomIn('revit:room')]);
  hand.take(spaceTool);
  hand.move(2, 1);
  expect(hand.hint).toMatch(/^Click in an enclosed region to place a space/);
  hand.take(roomTool);
  hand.click([2, 1]);
  expect(hand.hint).toMatch(/^Click to place the room\. This region already has a room \(101 Bath\)/);
  expect(numbersOf(hand)).toEqual(['102']);
});

test('a refused room returns its number, but not into another tool', async () => {
  const hand = new ToolHand(walls());
  const number = () => hand.store.getState().placement?.values.ROOM_NUMBER;
  hand.refuses = true;
  hand.take(roomTool);
  hand.click([2, 1]);
  expect(number()).toBe('2');
  await expect.poll(number).toBe('1');
  hand.click([2, 1]);
  hand.take(spaceTool, { ROOM_NUMBER: '2' });
  await Promise.resolve();
  await Promise.resolve();
  expect(number()).toBe('2');
});

test('the upper limit of a room is adjusted when the story changes', () => {
  const hand = new ToolHand();
  const levels = [10, 11].map((id, index) => ({ id, name: `Level ${index}`, elevation_m: index * 3 }));
  hand.store.getState().setCatalog({ levels });
  hand.take(roomTool, { ROOM_UPPER_LEVEL: 10, ROOM_NAME: 'Cell' });
  hand.store.getState().openView({ id: 'plan:1', kind: 'plan', story: 1, title: 'Level 2' });
  hand.take(roomTool);
  expect(hand.store.getState().placement?.values).toMatchObject({ ROOM_UPPER_LEVEL: 11, ROOM_NAME: 'Cell' });
});

test('a plan that is still being read says so instead of reporting open rooms', () => {
  const hand = new ToolHand(walls());
  const { openView, setViewPlan } = hand.store.getState();
  openView({ id: 'planview:30', kind: 'plan', story: 0, title: 'Working plan', viewId: 30 });
  hand.take(roomTool);
  hand.click([2, 1]);
  expect(warning(hand)).toContain('still being read');
  const shown = { viewId: 30, viewName: null, cutHeight: null, scale: null, sheet: null, revision: null };
  setViewPlan('planview:30', { ...shown, status: 'ready', elements: walls() });
  hand.click([2, 1]);
  expect(hand.created).toHaveLength(1);
});
