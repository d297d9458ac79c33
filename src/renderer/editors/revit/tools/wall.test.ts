import { beforeEach, expect, test } from 'vitest';
import { spyOnToasts } from '../../../dev/spyOnToasts';
import type { RevitTypeRecord } from '../editorTypes';
import { ToolHand } from './testing/ToolHand';
import { straightWall } from './testing/walls';
import { structuralWallTool, wallShapes, wallTool } from './wall';

let hand: ToolHand;
const state = () => hand.store.getState();

const wallType = (name: string, dims = {}): RevitTypeRecord => ({
  id: 5,
  name,
  family: 'Basic Wall',
  dims,
  category: { builtin: 'OST_Walls', name: 'Walls' },
});

beforeEach(() => {
  hand = new ToolHand();
});

test('a chain continues from wall to wall until it is closed', async () => {
  hand.take(wallTool);
  hand.click([0, 0], [4, 0], [4, 3], [0, 0]);
  expect(hand.placed.map(({ line }) => line)).toEqual([
    { a: [0, 0], b: [4, 0] },
    { a: [4, 0], b: [4, 3] },
    { a: [4, 3], b: [0, 0] },
  ]);
  expect(state().toolUi).toMatchObject({ phase: 'start', chain: 3 });
  expect(hand.created[0]).toMatchObject({ dependsOn: [], viewId: 20, story: 0 });
  await Promise.resolve();
  expect(state().lastPlaced).toEqual(['1000', '1001', '1002']);
});

test('a chain is closed at its start, although another corner is closer to the pointer', () => {
  hand = new ToolHand([straightWall('1', { x: 0, y: 0.15 }, { x: -4, y: 0.15 })]);
  hand.snaps = true;
  hand.take(wallTool);
  hand.click([0, 0], [4, 0], [4, 3], [0.02, 0.09]);
  expect(hand.placed.at(-1)?.line).toEqual({ a: [4, 3], b: [0, 0] });
  expect(state().toolUi?.phase).toBe('start');
});

test('a typed length is measured towards the pointer, or in the direction of the previous wall', () => {
  hand.take(wallTool, { chain: true });
  hand.click([0, 0]);
  hand.move(0, 1);
  hand.key('2', '0', '0', '0', 'Enter');
  hand.move(0, 2);
  hand.key('3', 'm', 'Enter');
  expect(hand.placed.map(({ line }) => line)).toEqual([
    { a: [0, 0], b: [0, 2] },
    { a: [0, 2], b: [0, 5] },
  ]);
});

test('a rectangle creates four walls, clockwise in whichever direction it is drawn', () => {
  hand.take(wallTool);
  hand.tools.command('place.rectangle');
  hand.click([0, 3], [4, 0]);
  hand.time += 1000;
  hand.click([4, 0], [0, 3]);
  const corners = hand.placed.map(({ points }) => points);
  expect(corners).toEqual([
    [[0, 3], [4, 3], [4, 0], [0, 0]], // biome-ignore format: a ring a line
    [
      [4, 0],
      [0, 0],
      [0, 3],
      [4, 3],
    ],
  ]);
  expect(hand.created[0]?.ops[0]).toMatchObject({ count: 4, data: { closed: true } });
  // The sides can be typed, the horizontal one first.
  hand.click([0, 0]);
  hand.move(0.3, -0.4);
  hand.key('5', 'm', 'Enter', '2', 'm', 'Enter');
  expect(hand.placed.at(-1)?.points).toContainEqual([5, -2]);
  // The next one from the same corner has sides of its own.
  hand.click([0, 0], [3, 1]);
  expect(hand.placed.at(-1)?.points).toContainEqual([3, 1]);
});

test.each([
  [{}, { location_line: 'wall_center', height: 3, base_offset: 0 }, ['top_level', 'flip', 'parameters']],
  [{ WALL_KEY_REF_PARAM: 2.6 }, { location_line: 'finish_interior' }, []],
  [{ WALL_KEY_REF_PARAM: 7 }, { location_line: 'core_interior' }, []],
  [{ WALL_KEY_REF_PARAM: -1 }, { location_line: 'wall_center' }, []],
  [{ WALL_HEIGHT_TYPE: 11, WALL_TOP_OFFSET: -0.2 }, { top_level: { id: 11 }, top_offset: -0.2 }, ['height']],
  [{ offset: 0.1 }, { line: { a: [0, 0.1], b: [4, 0.1] } }, []],
  [{ ALL_MODEL_MARK: 'W1' }, { parameters: { ALL_MODEL_MARK: 'W1' } }, []],
])('a wall with %j is created with %j', (values, asked, missing) => {
  hand.take(wallTool, values);
  hand.click([0, 0], [4, 0]);
  expect(hand.placed[0]).toMatchObject(asked);
  for (const key of missing) expect(hand.placed[0]).not.toHaveProperty(key);
});

test('Space flips the wall and all following ones', () => {
  hand.take(wallTool, { chain: false });
  hand.click([0, 0]);
  hand.key(' ');
  hand.click([4, 0], [0, 1], [4, 1]);
  expect(hand.placed.map(({ flip }) => flip)).toEqual([true, true]);
});

test('a wall lies to the right of its exterior face, and to the left if it is flipped', () => {
  const line = [
    { x: 0, y: 0 },
    { x: 2, y: 0 },
  ] as const;
  const ys = (flip: boolean) => {
    const [shape] = wallShapes(line, { width: 0.2, side: -1, flip, isCurtain: false });
    return shape?.kind === 'poly' ? new Set(shape.rings[0]?.map(({ y }) => y || 0)) : null;
  };
  expect(ys(false)).toEqual(new Set([0, -0.2]));
  expect(ys(true)).toEqual(new Set([0, 0.2]));
});

test('a wall uses the type offered by Revit, and curtain walls always use their centre line', async () => {
  hand.types = [wallType('Storefront')];
  hand.take(wallTool, { WALL_KEY_REF_PARAM: 3 });
  await expect.poll(() => state().placement?.type?.id).toBe(5);
  hand.click([0, 0], [4, 0]);
  expect(hand.placed[0]).toMatchObject({ type: { id: 5 }, location_line: 'wall_center' });
});

test('the last settings are restored, except for those defined by the ribbon item', () => {
  hand.take(structuralWallTool, { WALL_BASE_OFFSET: 0.5 });
  expect(state().placement?.values.structural).toBe(true);
  hand.take(wallTool);
  expect(state().placement?.values).toMatchObject({ WALL_BASE_OFFSET: 0.5, structural: false });
});

test("walls can't be drawn on a plan without a Revit level", () => {
  const toasts = spyOnToasts();
  hand = new ToolHand([], { stories: [{ index: 0, name: 'Ground', level: 0, height: 3 }] });
  hand.tools.start(wallTool);
  expect(toasts.texts).toEqual(['Wall: this plan has no Revit level to place on']);
  expect(state().tool).toBeNull();
});
