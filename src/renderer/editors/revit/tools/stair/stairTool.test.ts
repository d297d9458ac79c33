import { beforeEach, expect, test } from 'vitest';
import { spyOnToasts } from '../../../../dev/spyOnToasts';
import type { RevitTypeRecord } from '../../editorTypes';
import type { PlacementValues } from '../placement/defaults';
import { ToolHand } from '../testing/ToolHand';
import { countedRuns, risersNeeded, stairShapes } from './stairRuns';
import { stairTool } from './stairTool';

let hand: ToolHand;
let toasts: ReturnType<typeof spyOnToasts>;
const state = () => hand.store.getState();
const set = (values: PlacementValues) =>
  state().updatePlacement((placement) => ({ values: { ...placement.values, ...values } }));

beforeEach(() => {
  hand = new ToolHand();
  toasts = spyOnToasts();
  const levels = [0, 3, 5].map((elevation_m, at) => ({ id: 10 + at, name: `Level ${at + 1}`, elevation_m }));
  hand.store.getState().setCatalog({ levels });
});

/** The first run has space for nine risers, and the second takes the remaining seven. */
const twoRuns = () => hand.click([0, 0], [2, 0], [2, 2], [0.25, 2]);

test('two runs with a landing reach the next level', async () => {
  hand.take(stairTool, { ALL_MODEL_MARK: 'ST1', base_offset: 0 });
  expect(hand.hint).toBe('Click the foot of a run. 0 risers created, 16 remaining.');
  hand.click([0, 0], [0.2, 0], [2, 0]);
  hand.tools.command('place.finish');
  hand.click([2, 2], [0.25, 2], [5, 5]);
  expect(toasts.texts).toEqual([
    '7 risers remaining: draw another run to reach the top level',
    'All risers are placed: Finish ✔ makes the stair',
  ]);
  hand.key('Enter');
  expect(hand.created[0]).toMatchObject({ label: 'Create Stair (16 risers)', viewId: 20 });
  expect(hand.placed).toEqual([
    {
      base_level: { id: 10 },
      top_level: { id: 11 },
      runs: [
        { a: [0, 0], b: [2, 0], risers: 9 },
        { a: [2, 2], b: [0.25, 2], risers: 7 },
      ],
      width: 1.2,
      justification: 'center',
      parameters: { ALL_MODEL_MARK: 'ST1' },
    },
  ]);
  await expect.poll(() => state().tool).toBeNull();
});

test('the risers are counted again when the top changes, and a stair with surplus risers is not sent', () => {
  hand.take(stairTool);
  twoRuns();
  set({ stairTop: 12 });
  expect(hand.hint).toContain('17 risers created, 10 remaining.');
  set({ stairTop: 11, top_offset: -1.5 });
  const surplus = 'The stair needs 8 risers only: Esc takes back the last run';
  expect(state().toolUi).toMatchObject({ warning: surplus, hint: '9 risers created, 0 remaining.' });
  hand.key('Enter');
  expect([toasts.texts, hand.created]).toEqual([[surplus], []]);
  hand.tools.escape();
  hand.key('Enter');
  expect(hand.placed[0]).toMatchObject({ top_offset: -1.5, runs: [{ risers: 8 }] });
});

test.each([
  [{ stairTop: null }, 'Choose the top level in the Options bar (the stair needs a level above)'],
  [{ base_offset: 2.95 }, 'The top of the stair must be above its base'],
])('with %j, no run can be drawn', (values, warning) => {
  hand.take(stairTool, values);
  hand.click([0, 0]);
  expect(state().toolUi).toMatchObject({ warning, phase: 'run start' });
});

test('the type defines the height and depth of the steps and the minimum width', async () => {
  const type: RevitTypeRecord = {
    id: 5,
    name: 'Concrete',
    family: 'Stair',
    category: { builtin: 'OST_Stairs', name: 'Stairs' },
  };
  hand.types = [type];
  const sizes = {
    STAIRS_ATTR_MAX_RISER_HEIGHT: 0.15,
    STAIRS_ATTR_MINIMUM_TREAD_DEPTH: 0.3,
    STAIRSTYPE_MINIMUM_RUN_WIDTH: 1.5,
  };
  const parameters = Object.entries(sizes).map(([key, value]) => [key, { name: key, value, display: '' }]);
  hand.parameters = new Map([['5', Object.fromEntries(parameters)]]);
  hand.take(stairTool);
  await expect.poll(() => hand.hint).toContain('20 remaining');
  expect(state().placement?.values.width).toBe(1.5);
  hand.click([0, 0]);
  hand.move(1, 0);
  hand.key('5', '7', '0', '0', 'Enter', 'Enter');
  expect(hand.placed[0]).toMatchObject({ type: { id: 5 }, runs: [{ b: [5.7, 0], risers: 20 }] });
});

test('Escape removes one run at a time', () => {
  hand.take(stairTool);
  twoRuns();
  hand.tools.escape();
  hand.click([2, 2]);
  const steps = ['run end', 'run start', 'run start'].map((phase) => {
    const before = [state().toolUi?.phase, state().toolUi?.chain];
    hand.tools.escape();
    return [phase, before];
  });
  expect(steps).toEqual([
    ['run end', ['run end', 1]],
    ['run start', ['run start', 1]],
    ['run start', ['run start', 0]],
  ]);
  expect(state().tool).toBeNull();
});

test("Undo removes one run at a time and doesn't end the tool", () => {
  hand.take(stairTool);
  twoRuns();
  const left = [1, 0, 0].map((_count) => {
    hand.tools.command('place.undo');
    return state().toolUi?.chain;
  });
  expect(left).toEqual([1, 0, 0]);
  expect(state().tool).toBe('stair');
});

test('a height that is an exact multiple needs no additional riser', () => {
  expect([2.85, 2.86, 0].map((height) => risersNeeded(height, { riser: 0.19, tread: 0.25 }))).toEqual([
    15, 16, 0,
  ]);
});

test.each([
  ['left', -1.2, 0],
  ['center', -0.6, 0.6],
  ['right', 0, 1.2],
] as const)('with its line at the %s edge, a run extends from %d to %d', (justification, from, to) => {
  const foot = { x: 0, y: 0 };
  const lines = [
    [foot, { x: 2, y: 0 }],
    [
      { x: 2, y: 3 },
      { x: 0, y: 3 },
    ],
  ] as const;
  const shapes = stairShapes(countedRuns(lines, 16, { riser: 0.19, tread: 0.25 }), {
    width: 1.2,
    justification,
  });
  const [run, landing] = shapes.flatMap((shape) => (shape.kind === 'poly' ? [shape.rings.flat()] : []));
  const ys = run?.map(({ y }) => y) ?? [];
  expect([Math.min(...ys), Math.max(...ys)]).toEqual([from, to]);
  // The landing touches both runs at x = 2, so it has its minimum depth of 0.1 m.
  expect(Math.max(...(landing ?? []).map(({ x }) => x))).toBeCloseTo(2.1);
});
