import { beforeEach, expect, test, vi } from 'vitest';
import type { PlanDocument } from '../../../shared/cad/plan';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { createDocumentPages } from '../../cad/live/DocumentPages';
import { answerAsRevit, inRevitAt } from '../testing/answerAsRevit';
import { LevelReader } from './LevelReader';
import { patchPlan } from './patchPlan';
import { RevitPlanFiles } from './RevitPlanFiles';

const PATH = '/home/ada/House.rvt';
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

const stories = [0, 4, 8].map((level, index) => ({
  index,
  name: `L${index}`,
  level,
  height: 4,
  revitId: 10 + index,
  revitViewId: 20 + index,
}));
const box = { xMin: 0, yMin: 0, zMin: 0, xMax: 4, yMax: 0.3, zMax: 8 };
const wallOn = (story: number, planRep = 'cut') => ({ guid: '5', type: 'Wall', story, planRep, box });
const tag = { guid: '6', type: 'Tag', story: 0, annotation: { kind: 'tag', ownerView: 99 } };

const boxFrom = (bottom: number) => ({ min: [0, 0, bottom], max: [4, 0.3, bottom + 8] });
const wall = { id: 5, kind: 'wall', level_id: 10, bbox: boxFrom(0) };

/** Patches a plan with records from Revit and returns the elements it then has. */
async function patched(before: readonly object[], records: readonly object[]) {
  const files = new RevitPlanFiles(temporaryFolder());
  const plan = { version: 1, stories, elements: before } as unknown as PlanDocument;
  await files.writePlanPackage(PATH, plan, [10, 11, 12]);
  const { port, asked } = await answerAsRevit(({ body }) => {
    const { cut_mode } = body as { readonly cut_mode: string };
    return cut_mode === 'exact' ? { status: 400, body: '{}' } : { body: { elements: records } };
  });
  const inRevit = inRevitAt(port);
  const levelReader = new LevelReader({ files, inRevit, pages: createDocumentPages() });
  const parts = { files, inRevit, levelReader, currentRevision: async () => 's.9.x' };
  const patch = () =>
    patchPlan({ path: PATH, changed: [5, 6], deleted: [], reach: { from: null, to: null } }, parts);
  const result = await patch();
  const { elements = [] } = (await files.readPlan(PATH)) ?? {};
  return { result, places: elements.map(({ guid, story, planRep }) => [guid, story, planRep]), patch, asked };
}

test.each([
  ['is new and reaches through two stories', [], wall, [0, 1]],
  ['has not moved', [wallOn(0), wallOn(1), wallOn(2, 'below')], wall, [0, 1, 2]],
  ['was moved to another level', [wallOn(0), wallOn(1)], { ...wall, level_id: 11, bbox: boxFrom(4) }, [1, 2]],
])(
  'a wall that %s is sent once, and appears on all stories that show it',
  async (_what, before, record, on) => {
    const { places, result } = await patched(before, [record]);
    expect(places.map(([, story]) => story).sort()).toEqual(on);
    expect(result?.elements).toHaveLength(on.length);
    expect(places).toContainEqual(['5', on.at(-1), on.length === 3 ? 'below' : 'cut']);
  },
);

test('annotations of another view are removed from the plan of their level', async () => {
  const record = { id: 6, kind: 'tag', level_id: 10, owner_view: 99, point: [0, 0], text: 'W1' };
  const { places, result } = await patched([tag], [record, wall]);
  expect(places.map(([guid]) => guid)).not.toContain('6');
  expect(result).toMatchObject({ removed: ['6'], revision: 's.9.x' });
});

test('a bridge without exact cuts is asked for one only once', async () => {
  const { patch, asked } = await patched([], [wall]);
  await patch();
  expect(asked.map(({ body }) => (body as { readonly cut_mode: string }).cut_mode)).toEqual([
    'exact',
    'fast',
    'fast',
  ]);
});
