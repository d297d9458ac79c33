import { beforeEach, expect, test } from 'vitest';
import { type ShownToasts, spyOnToasts } from '../../../dev/spyOnToasts';
import { levelTools } from './level';
import type { PlacementValues } from './placement/defaults';
import { ToolHand } from './testing/ToolHand';

const levelTool = levelTools.architecture;
let hand: ToolHand;
let toasts: ShownToasts;
const state = () => hand.store.getState();
const values = () => state().placement?.values;
const ok = () => hand.tools.ok();
const type = (changes: PlacementValues) =>
  state().updatePlacement((placement) => ({ values: { ...placement.values, ...changes } }));

beforeEach(() => {
  toasts = spyOnToasts();
  hand = new ToolHand();
  const levels = [0, 4, 8].map((elevation_m, at) => ({ id: 10 + at, name: `Level ${at + 1}`, elevation_m }));
  hand.store.getState().setCatalog({ levels });
  hand.tools.start(levelTool);
});

test('each level is proposed above the last one at the same height, and created one at a time', async () => {
  expect(values()).toMatchObject({ DATUM_TEXT: 'Level 4', LEVEL_ELEV: 12 });
  hand.tools.command('place.makeCeilingPlan');
  ok();
  ok();
  expect(values()).toMatchObject({ DATUM_TEXT: 'Level 5', LEVEL_ELEV: 16 });
  await expect.poll(() => toasts.texts).toEqual(['Level 4 created with its floor and ceiling plans']);
  expect(hand.created.map(({ ops }) => ops[0]?.data)).toEqual([
    { elevation: 12, name: 'Level 4', plan_view: true, ceiling_plan: true },
  ]);
});

test('a level that is entered while the one before is being created follows it', async () => {
  ok();
  type({ LEVEL_ELEV: 20 });
  ok();
  await expect.poll(() => hand.created).toHaveLength(2);
  expect(hand.created[1]?.ops[0]?.data).toMatchObject({ elevation: 20, name: 'Level 5' });
  expect(values()).toMatchObject({ DATUM_TEXT: 'Level 6', LEVEL_ELEV: 28 });
});

test.each([
  [{ DATUM_TEXT: ' ' }, 'A level needs a name'],
  [{ LEVEL_ELEV: null }, 'Type the elevation of the new level'],
  [{ DATUM_TEXT: 'Level 1' }, 'The name "Level 1" is already in use by another level'],
  [{ LEVEL_ELEV: 4.0004 }, 'Level Level 2 is already at that elevation'],
])('no level is created with %j', (typed, reason) => {
  type(typed);
  ok();
  expect(toasts.texts).toEqual([reason]);
  expect(hand.created).toEqual([]);
  expect(values()).toMatchObject(typed);
});

test('the values of a refused level are restored, except for those changed in the meantime', async () => {
  hand.refuses = true;
  ok();
  type({ DATUM_TEXT: 'Roof' });
  await expect.poll(() => values()?.LEVEL_ELEV).toBe(12);
  expect(values()?.DATUM_TEXT).toBe('Roof');
});

test("retrying a level reports its success but doesn't propose its values again", async () => {
  hand.refuses = true;
  ok();
  await expect.poll(() => values()?.DATUM_TEXT).toBe('Level 4');
  hand.refuses = false;
  hand.retry();
  await expect.poll(() => toasts.texts).toEqual(['Level 4 created with its floor plan']);
  expect(values()).toMatchObject({ DATUM_TEXT: 'Level 5', LEVEL_ELEV: 16 });
});
