import { expect, test } from 'vitest';
import { spyOnToasts } from '../../../dev/spyOnToasts';
import { planDoor } from '../../../plans/testing/planOf';
import { doorTool, windowTool } from './doorWindow';
import { ToolHand } from './testing/ToolHand';
import { straightWall } from './testing/walls';

const wall = straightWall('7', { x: 0, y: 0 }, { x: 4, y: 0 });
const door = planDoor('8', '7', 0.55, { width: 0.9 });

test('a door opens to the side of the pointer, and Space flips its hinge', () => {
  const hand = new ToolHand([wall]);
  hand.take(doorTool);
  hand.click([3, 0.05]);
  hand.key(' ');
  // Near the end of the wall, the door is moved inwards so that it fits.
  hand.click([3.9, -0.05]);
  expect(hand.created).toMatchObject([{ label: 'Create Door', dependsOn: ['7'] }, {}]);
  const [first, second] = hand.created.map(({ ops }) => ops[0]?.data);
  expect(first).toMatchObject({ host_id: 7, point: [3, 0], facing: [0, 1], hand: [-1, 0] });
  expect(first).not.toHaveProperty('sill_height');
  expect(second).toMatchObject({ point: [3.55, 0], facing: [0, -1], hand: [1, 0] });
});

test("a window snaps to the middle of its wall and can't overlap a door", () => {
  const hand = new ToolHand([wall, door]);
  hand.take(windowTool);
  hand.move(2.05, 0);
  expect(hand.hint).toMatch(/ Midpoint\.$/);
  hand.click([1, 0], [2.05, 0]);
  expect(hand.created.map(({ ops }) => ops[0]?.data)).toMatchObject([{ point: [2, 0], sill_height: 0.9 }]);
  hand.move(1, 0);
  expect(hand.store.getState().toolUi?.warning).toBe(
    'Instances overlap: another door or window is in the way',
  );
});

test('a click at a hidden wall places nothing, and a hidden door still takes its place in the wall', () => {
  const hand = new ToolHand([wall, door, straightWall('9', { x: 0, y: 5 }, { x: 4, y: 5 })]);
  const { hideInView, activeViewId } = hand.store.getState();
  hideInView(activeViewId ?? '', ['8', '9']);
  hand.take(doorTool);
  hand.click([2, 5], [0.6, 0]);
  expect(hand.created).toEqual([]);
});

test("a door doesn't fit into a short wall, and the tool doesn't start without walls", () => {
  const toasts = spyOnToasts();
  const hand = new ToolHand([straightWall('7', { x: 0, y: 0 }, { x: 0.8, y: 0 })]);
  hand.take(doorTool);
  hand.click([0.4, 0], [3, 3]);
  expect(hand.created).toEqual([]);
  new ToolHand().tools.start(doorTool);
  expect(toasts.texts).toEqual(['Door: there is no wall on this level to place it in']);
});
