import { beforeEach, expect, test } from 'vitest';
import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { type ShownToasts, spyOnToasts } from '../../../../dev/spyOnToasts';
import { planElement } from '../../../../plans/testing/planOf';
import { ToolHand } from '../testing/ToolHand';
import { straightWall } from '../testing/walls';
import { keynoteTool } from './keynote';
import { spotElevationTool } from './spotElevation';
import { tagTools } from './tag';
import { tagAllTool } from './tagAll';
import { tagAllKey } from './taggable';

const { byCategory: tagTool, room: roomTagTool, space: spaceTagTool } = tagTools;
if (!tagTool || !roomTagTool || !spaceTagTool) throw new Error('There are more of them');

const square = (x: number, y: number, side: number): readonly PlanPoint[] => [
  { x, y },
  { x: x + side, y },
  { x: x + side, y: y + side },
  { x, y: y + side },
];

const zone = (id: string, number: string, side: number, category = 'revit:room') =>
  planElement('Zone', id, {
    category: 'Rooms',
    zone: {
      name: 'Hall',
      number,
      category,
      stamp: { x: 1, y: 1 },
      stampAngle: 0,
      outline: square(0, 0, side),
      holes: [],
    },
  });

const floor = (id: string, side: number, holes: readonly (readonly PlanPoint[])[] = []) =>
  planElement('Slab', id, { slab: { outline: square(0, 0, side), holes, level: 0, thickness: 0.2 } });

const house: readonly PlanElement[] = [
  { ...straightWall('1', { x: 0, y: 0 }, { x: 9, y: 0 }), category: 'Walls' },
  planElement('Door', '2', { category: 'Doors' }),
  planElement('Grid', '3', { category: 'Grids' }),
  planElement('Tag', '4', { category: 'Door Tags', annotation: { kind: 'tag', tagged: ['2'] } }),
  zone('5', '101', 9),
  zone('6', '102', 3),
  floor('7', 9, [square(5, 5, 1)]),
  {
    ...floor('8', 20),
    type: 'Roof',
    roof: { outline: square(0, 0, 20), holes: [], level: 6, thickness: 0.3 },
  },
];

let hand: ToolHand;
let toasts: ShownToasts;
beforeEach(() => {
  toasts = spyOnToasts();
  hand = new ToolHand(house);
});

const state = () => hand.store.getState();
const dataOf = () => hand.created.map(({ ops }) => ops[0]?.data);
const clickOn = (hit: string, x = 1, y = 1) => hand.press(x, y, { hit });

test('an element is tagged by its category, even if it already has a tag', () => {
  hand.take(tagTool, { leader: true, orientation: 'vertical' });
  for (const id of ['3', '4']) clickOn(id);
  expect(hand.created).toEqual([]);
  clickOn('2');
  expect(hand.hint).toBe('Click to tag Doors. It already has a tag; Revit adds another.');
  expect(hand.created).toMatchObject([
    { label: 'Tag Doors', annotation: true, viewId: 20, dependsOn: ['2'] },
  ]);
  expect(hand.created[0]?.ops).toMatchObject([{ kind: 'Tag', count: 1, expected: { owner_view: 20 } }]);
  expect(dataOf()).toEqual([
    { view: { id: 20 }, element: 2, point: [1, 1], leader: true, orientation: 'vertical' },
  ]);
});

test('the smallest room at a point is tagged, and spaces are ignored', () => {
  hand.take(spaceTagTool);
  hand.click([1, 1]);
  hand.take(roomTagTool);
  hand.click([1, 1], [4, 1]);
  expect(hand.created.map(({ label }) => label)).toEqual(['Tag 102 Hall', 'Tag 101 Hall']);
});

test('a user keynote requires its key', () => {
  hand.take(keynoteTool, { source: 'user' });
  clickOn('1');
  expect(hand.created).toEqual([]);
  expect(state().toolUi?.warning).toBe('User Keynote: type the key on the Options bar first');
  state().updatePlacement(({ values }) => ({ values: { ...values, key: ' 04.2 ' } }));
  expect(state().toolUi?.warning).toBeNull();
  clickOn('1');
  hand.tools.command('place.keynoteElement');
  hand.tools.command('place.leader');
  hand.time += 1000;
  clickOn('1');
  // Rooms have no keynotes, so this click does nothing.
  clickOn('5');
  const common = { view: { id: 20 }, element: 1, point: [1, 1] };
  expect(dataOf()).toEqual([
    { ...common, source: 'user', key: '04.2', leader: true },
    { ...common, source: 'element' },
  ]);
});

test('a spot elevation refers to the smallest surface, and its text is placed beside a shoulder', () => {
  hand.take(spotElevationTool);
  hand.click([2, 2]);
  hand.tools.escape();
  expect(hand.hint).toBe('Click to take the top elevation of this floor, then place the value.');
  hand.click([2, 2], [4, 3]);
  hand.tools.command('place.leader');
  hand.tools.command('place.spotBottom');
  // This point is in a hole of the floor, so the roof below the pointer is used.
  hand.click([5.5, 5.5]);
  expect(dataOf()).toMatchObject([
    { element: 7, face: 'top', point: [2, 2], leader: { bend: [3.7, 3], end: [4, 3] } },
    { element: 8, face: 'bottom', point: [5.5, 5.5], leader: false },
  ]);
  hand.tools.escape();
  expect(state().tool).toBeNull();
});

const tick = (...builtins: readonly string[]) =>
  state().updatePlacement(({ values }) => ({
    values: { ...values, ...Object.fromEntries(builtins.map((builtin) => [tagAllKey(builtin), true])) },
  }));

test('Tag All tags all untagged elements in one step, and reuses the key if the response got lost', async () => {
  hand.take(tagAllTool);
  hand.tools.ok();
  expect(state().toolUi?.warning).toBe('Tick a category with untagged elements');
  tick('OST_Walls', 'OST_Rooms', 'OST_Doors');
  hand.losesAnswers = true;
  hand.tools.ok();
  hand.tools.ok();
  await expect.poll(() => state().toolUi?.phase).toBe('pick');
  hand.losesAnswers = false;
  hand.tools.ok();
  await expect.poll(() => state().tool).toBeNull();
  const [first, second, ...others] = hand.created;
  expect([first?.key, others]).toEqual([second?.key, []]);
  expect(first?.label).toBe('Tag All Not Tagged (3 in Rooms, Walls)');
  expect(first?.ops).toMatchObject([
    { kind: 'Tag', data: { view: { id: 20 }, untagged: { category: 'OST_Rooms' } } },
    { kind: 'Tag', data: { view: { id: 20 }, untagged: { category: 'OST_Walls' } } },
  ]);
  expect(first?.ops[0]).not.toHaveProperty('count');
  hand.take(tagAllTool);
  hand.tools.ok();
  // No category is selected at the start.
  expect(hand.created).toHaveLength(2);
});

test("Tag All doesn't start if everything has a tag or the view has not been read", () => {
  hand = new ToolHand(house.slice(1, 4));
  hand.tools.start(tagAllTool);
  expect(state().tool).toBeNull();
  expect(toasts.texts).toEqual(['Tag All: everything this view shows that can be tagged already has a tag']);
  // The plan of the other view has not been read yet.
  state().openView({ id: 'planview:30', kind: 'plan', story: 0, title: 'Working plan', viewId: 30 });
  hand.tools.start(tagAllTool);
  expect(toasts.texts[1]).toContain('still being read');
});
