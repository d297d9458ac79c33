import { beforeEach, expect, test } from 'vitest';
import { spyOnToasts } from '../../../../dev/spyOnToasts';
import { planElement, planWall } from '../../../../plans/testing/planOf';
import type { PlacementValues } from '../placement/defaults';
import { ToolHand } from '../testing/ToolHand';
import { straightWall } from '../testing/walls';
import { wallTool } from '../wall';
import { sketchTools } from './sketchTool';

let hand: ToolHand;
let toasts: ReturnType<typeof spyOnToasts>;
const state = () => hand.store.getState();

beforeEach(() => {
  hand = new ToolHand();
  toasts = spyOnToasts();
});

function take(label: string, values: PlacementValues = {}): void {
  const spec = Object.values(sketchTools).find((each) => each.label === label);
  if (!spec) throw new Error(`There is no ${label}`);
  if (label === 'Ceiling') {
    state().openView({ id: 'planview:30', kind: 'ceiling', story: 0, title: 'Level 1', viewId: 30 });
  }
  hand.take(spec, values);
}

function rectangle(): void {
  hand.tools.command('place.rectangle');
  hand.click([0, 0], [4, 3]);
}

const OUTLINE = [
  [0, 0],
  [4, 0],
  [4, 3],
  [0, 3],
];

test('closed lines create a floor, and the tool ends once it exists', async () => {
  take('Floor');
  hand.click([0, 0], [4, 0], [4, 3], [0, 3], [0, 0]);
  expect(hand.hint).toContain('4 lines sketched. Finish ✔ when the boundary is done.');
  hand.click([2, 1]);
  hand.tools.command('place.finish');
  expect(hand.placed).toEqual([{ level: { id: 10 }, offset: 0, outline: OUTLINE }]);
  expect(hand.created[0]).toMatchObject({ label: 'Create Floor', viewId: 20 });
  hand.tools.command('place.finish');
  await expect.poll(() => state().tool).toBeNull();
  expect([state().sketch, hand.created.length]).toEqual([null, 1]);
});

test('Undo removes one line at a time, and drawing continues from there', () => {
  take('Floor');
  const undo = () => hand.tools.command('place.undo');
  const drawn = () => (state().sketch?.segments ?? []).map(({ a, b }) => [a.x, a.y, b.x, b.y]);
  hand.click([0, 0], [4, 0], [9, 9]);
  undo();
  hand.click([4, 3]);
  expect(drawn()).toEqual([
    [0, 0, 4, 0],
    [4, 0, 4, 3],
  ]);
  for (let step = 0; step < 4; step += 1) undo();
  expect(drawn()).toEqual([]);
  expect(state().tool).toBe('floor');

  // The lines of a rectangle are undone together, because they were drawn together.
  rectangle();
  undo();
  expect(drawn()).toEqual([]);
});

test.each([
  ['Structural Floor', {}, { structural: true }, []],
  ['Structural Floor', { structural: false }, {}, ['structural']],
  ['Floor', { ALL_MODEL_MARK: 'F1' }, { parameters: { ALL_MODEL_MARK: 'F1' } }, ['structural']],
  ['Railing', {}, { path: OUTLINE, closed: true }, ['base_offset', 'offset', 'outline']],
  ['Railing', { base_offset: 0.2 }, { base_offset: 0.2 }, []],
  ['Roof', {}, { slope_deg: 30, outline: OUTLINE }, ['slopes']],
  ['Roof', { definesSlope: false }, {}, ['slope_deg', 'slopes']],
  [
    'Filled Region',
    { lineStyle: 'Wide Lines' },
    { view: { id: 20 }, line_style: { name: 'Wide Lines' } },
    ['level'],
  ],
  ['Revision Cloud', { revision: -1 }, { view: { id: 20 }, outline: OUTLINE }, ['revision', 'level']],
  ['Revision Cloud', { revision: 7 }, { revision: { id: 7 } }, []],
])('a %s with %j is created with %j', (label, values, asked, missing) => {
  take(label, values);
  rectangle();
  hand.key('Enter');
  expect(hand.placed[0]).toMatchObject(asked);
  for (const key of missing) expect(hand.placed[0]).not.toHaveProperty(key);
});

test('a revision cloud belongs to its view', () => {
  take('Revision Cloud');
  expect(state().sketch?.mode).toBe('rect');
  rectangle();
  hand.key('Enter');
  expect(hand.created[0]).toMatchObject({
    viewId: 20,
    annotation: true,
    ops: [{ expected: { owner_view: 20, category: { builtin: 'OST_RevisionClouds' } } }],
  });
});

test('each edge of a roof can have its own slope', () => {
  take('Roof');
  rectangle();
  hand.tools.command('place.select');
  hand.click([4, 1]);
  const { selected } = state().sketch ?? {};
  state().updateSketch(({ segments }) => ({
    segments: segments.map((line) => (line.id === selected ? { ...line, angle: 45 } : line)),
  }));
  hand.click([2, 3]);
  hand.tools.command('place.definesSlope');
  hand.tools.command('place.finish');
  expect(hand.placed[0]?.slopes).toEqual([
    { edge: 0, slope_deg: 30 },
    { edge: 1, slope_deg: 45 },
    { edge: 3, slope_deg: 30 },
  ]);
});

test('a roof with a hole is refused, and the sketch can be corrected', () => {
  take('Roof');
  rectangle();
  hand.click([1, 1], [2, 2]);
  hand.tools.command('place.finish');
  expect(state().toolUi?.warning).toBe('A roof footprint is one loop: remove the inner lines.');
  hand.tools.command('place.select');
  hand.click([1.5, 1]);
  hand.key('Delete');
  expect(state().sketch).toMatchObject({ problem: null, selected: null });
  expect(state().sketch?.segments).toHaveLength(7);
  expect(hand.created).toEqual([]);
});

test('a sketch that Revit refused stays open and can be sent again', async () => {
  take('Floor');
  rectangle();
  hand.refuses = true;
  hand.key('Enter');
  expect(state().toolUi?.phase).toBe('sending');
  await expect.poll(() => state().toolUi?.phase).toBe('rect');
  hand.refuses = false;
  hand.key('Enter');
  await expect.poll(() => state().tool).toBeNull();
  expect(hand.created).toHaveLength(2);
});

test('an unchanged floor is sent again with the same key if its response got lost', async () => {
  take('Floor');
  rectangle();
  hand.losesAnswers = true;
  const finish = async () => {
    hand.key('Enter');
    await expect.poll(() => state().toolUi?.phase).toBe('rect');
  };
  await finish();
  await finish();
  hand.click([1, 1], [2, 2]);
  await finish();
  const [first, again, other] = hand.created.map(({ key }) => key);
  expect(again).toBe(first);
  expect(other).not.toBe(first);
});

test('Escape goes back one step at a time and never discards a sketch', () => {
  take('Floor');
  hand.click([0, 0], [4, 0]);
  const steps = [];
  for (let step = 0; step < 3; step++) {
    hand.tools.escape();
    steps.push([hand.tools.active()?.anchor() ?? null, state().sketch?.mode]);
  }
  expect(steps).toEqual([
    [null, 'line'],
    [null, 'select'],
    [null, 'select'],
  ]);
  expect(toasts.texts).toEqual(['Finish ✔ or Cancel ✘ the floor boundary to leave sketch mode']);
  hand.tools.command('place.cancel');
  expect(state().tool).toBeNull();
});

test('an unfinished sketch is restored after switching tools or views, until it is created or cancelled', async () => {
  take('Floor');
  rectangle();
  hand.tools.start(wallTool);
  take('Roof');
  expect(state().sketch?.segments).toEqual([]);
  state().openView({ id: 'plan:1', kind: 'plan', story: 1, title: 'Level 2' });
  take('Floor');
  expect(state().sketch?.segments).toEqual([]);
  state().openView({ id: 'plan:0', kind: 'plan', story: 0, title: 'Level 1' });
  take('Floor');
  expect(state().sketch?.segments).toHaveLength(4);
  hand.key('Enter');
  await expect.poll(() => state().tool).toBeNull();
  take('Floor');
  rectangle();
  hand.tools.command('place.cancel');
  take('Floor');
  expect(state().sketch?.segments).toEqual([]);
});

test('the sides of a rectangle can be typed, the horizontal one first', () => {
  take('Floor');
  hand.tools.command('place.rectangle');
  hand.click([0, 0]);
  hand.move(-1, 1);
  hand.key('4', 'm', 'Enter', '3', 'm', 'Enter');
  expect(state().sketch?.segments.map(({ a }) => [a.x, a.y])).toContainEqual([-4, 3]);
});

test('a typed length is measured towards the pointer', () => {
  take('Railing');
  hand.click([0, 0]);
  hand.move(1, 0);
  hand.key('2', 'm', 'Enter');
  hand.tools.escape();
  hand.key('Enter');
  expect(hand.placed[0]).toMatchObject({
    path: [
      [0, 0],
      [2, 0],
    ],
  });
});

const CORNERS = OUTLINE.map(([x = 0, y = 0]) => ({ x, y }));
const room = CORNERS.map((corner, at) => straightWall(`${at}`, corner, CORNERS[(at + 1) % 4] ?? corner));

/** Returns the number of corners, the lowest coordinate and the highest coordinate. */
function extent(): readonly number[] {
  const { outline } = hand.placed[0] ?? {};
  const values = Array.isArray(outline) ? outline.flat() : [];
  return [values.length / 2, Math.min(...values), Math.max(...values)];
}

test.each([
  [0.08, [4, 0.1, 3.9]],
  [-0.08, [4, -0.1, 4.1]],
])('Tab picks all walls of a room, on the side of the pointer (%d)', (y, found) => {
  hand = new ToolHand(room);
  take('Floor');
  hand.tools.command('place.pickWalls');
  hand.move(2, y);
  hand.key('Tab');
  expect(hand.hint).toContain('Click to pick 4 connected walls');
  hand.click([2, y], [2, y]);
  expect(toasts.texts).toEqual(['That wall is already in the sketch']);
  hand.tools.command('place.finish');
  expect(extent()).toEqual(found);
});

test.each([
  ['Roof', 'outer', 0.05, { overhang: 0.45 }, [4, -0.55, 4.55]],
  ['Floor', 'inner', -0.05, { offset: 0.6 }, [4, 0.7, 3.3]],
])('a %s along the %s faces of picked walls is closed at the corners', (label, _, outside, values, found) => {
  hand = new ToolHand(room);
  take(label, values);
  hand.tools.command('place.pickWalls');
  hand.click([2, -outside], [4 + outside, 1], [2, 3 + outside], [-outside, 1]);
  hand.tools.command('place.finish');
  expect(extent()).toEqual(found);
});

test('a click on a curved wall says why no line is added', () => {
  const cut = [OUTLINE.map(([x = 0, y = 0]) => ({ x, y }))];
  hand = new ToolHand([
    { ...planWall('1', { x: 0, y: 0 }, { x: 4, y: 0 }, { arc: true, arcAngle: 1 }), cut },
  ]);
  take('Roof');
  hand.tools.command('place.pickWalls');
  hand.click([9, 9], [2, 1]);
  expect(toasts.texts).toEqual(['Curved walls can’t be picked. Draw lines along this wall instead.']);
});

test('a floor follows connected walls of different widths', () => {
  const [south, ...others] = room;
  if (!south) throw new Error('There are four');
  const at = (x: number, y = 0) => ({ x, y });
  hand = new ToolHand([
    ...others,
    straightWall('4', at(0), at(2)),
    planWall('5', at(2), at(4), { width: 0.4 }),
  ]);
  take('Floor');
  hand.tools.command('place.pickWalls');
  hand.click([1, 0.05], [3, 0.05], [3.95, 1], [2, 2.95], [0.05, 1]);
  hand.tools.command('place.finish');
  const corners = hand.placed[0]?.outline;
  expect(corners).toHaveLength(6);
  expect(corners).toEqual(
    expect.arrayContaining([
      [2, 0.1],
      [2, 0.2],
      [3.9, 0.2],
    ]),
  );
});

test('a picked edge is offset towards the pointer', () => {
  hand = new ToolHand(room);
  take('Floor', { offset: 0.5 });
  hand.tools.command('place.pickLines');
  hand.click([2, 0.05]);
  expect(state().sketch?.segments[0]).toMatchObject({ a: { y: 0.5 }, b: { y: 0.5 } });
});

test('a click creates the ceiling of a room or of an enclosed region', () => {
  take('Ceiling');
  hand.click([2, 1]);
  expect(toasts.texts).toEqual(['There is no room or enclosed region here. Sketch Ceiling draws one.']);
  expect(hand.created).toEqual([]);

  hand = new ToolHand(room);
  take('Ceiling');
  hand.click([2, 1]);
  expect(extent()).toEqual([4, 0.1, 3.9]);

  const zone = { name: '', number: '1', category: 'revit:room', stampAngle: 0, holes: [] };
  const at = { x: 2, y: 1 };
  hand = new ToolHand([planElement('Zone', '9', { zone: { ...zone, stamp: at, outline: CORNERS } })]);
  take('Ceiling');
  hand.click([2, 1], [3, 1]);
  expect(hand.placed).toEqual([{ level: { id: 10 }, offset: 2.6, point: [2, 1] }]);
});

test('a ceiling can also be sketched', () => {
  take('Ceiling');
  hand.tools.command('place.sketchCeiling');
  rectangle();
  hand.tools.command('place.autoCeiling');
  expect(toasts.texts).toEqual(['Finish ✔ or Cancel ✘ the sketch first']);
  hand.tools.command('place.finish');
  expect(hand.placed[0]).toMatchObject({ outline: OUTLINE });
  hand.tools.command('place.cancel');
  expect([state().tool, state().sketch]).toEqual(['ceiling', null]);
});
