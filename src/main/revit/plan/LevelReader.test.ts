import { expect, test, vi } from 'vitest';
import type { PlanDocument, PlanElement } from '../../../shared/cad/plan';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { answerAsRevit, inRevitAt } from '../testing/answerAsRevit';
import { LevelReader } from './LevelReader';
import { RevitPlanFiles } from './RevitPlanFiles';
import { contextOf, levelsOf } from './stories';

const PATH = '/home/ada/House.rvt';

test('an element that changes while its level is read keeps its new state', async () => {
  const files = new RevitPlanFiles(temporaryFolder());
  const stories = [{ index: 0, name: 'Ground', level: 0, height: 3, revitId: 1 }];
  const patched = { guid: '5', story: 0, type: 'Object', id: 'new' } as PlanElement;
  // The cast is safe, because the reader uses only these fields.
  const plan = { version: 1, stories, elements: [patched], revision: 's.2.x' } as unknown as PlanDocument;
  await files.writePlanPackage(PATH, plan, { complete: false, levelsDone: [] });

  const record = { level_id: 1, kind: 'instance', type: 'old', bbox: { min: [0, 0, 0], max: [1, 1, 1] } };
  const { port } = await answerAsRevit(({ body }) => {
    const isFirst = (body as { readonly cursor: unknown }).cursor === null;
    if (isFirst) return { body: { revision: 's.1.x', elements: [{ ...record, id: 5 }], next_cursor: '1' } };
    reader.notePatched(PATH, ['5', '7']);
    return { body: { revision: 's.2.x', elements: [6, 7].map((id) => ({ ...record, id })) } };
  });
  const reader = new LevelReader(files, inRevitAt(port));
  const tell = vi.fn();
  const levels = levelsOf([{ id: 1, name: 'Ground', elevation_m: 0 }]);
  const request = { path: PATH, levels, context: contextOf(stories), views: [], done: 1 };
  await reader.read({ ...request, tell });

  expect((await files.readPlan(PATH))?.elements).toMatchObject([patched, { guid: '6', id: 'old' }]);
  expect(tell.mock.calls).toMatchObject([
    [{ elements: [patched, { guid: '6' }], progress: { done: 2, total: 2 } }],
  ]);
  expect((await files.readPlanCache(PATH))?.meta).toMatchObject({ complete: true, levelsDone: [1] });
});

test('a single level that is read again doesn’t end the progress of the other levels', async () => {
  const files = new RevitPlanFiles(temporaryFolder());
  const levels = levelsOf([1, 2, 3].map((id) => ({ id, name: `Level ${id}`, elevation_m: 3 * id })));
  const stories = levels.map(({ id, name }, index) => ({ index, name, level: 0, height: 3, revitId: id }));
  // The cast is safe, because the reader uses only these fields.
  const plan = { version: 1, stories, elements: [], revision: 's.1.x' } as unknown as PlanDocument;
  await files.writePlanPackage(PATH, plan, { complete: false, levelsDone: [1] });
  const { port } = await answerAsRevit(() => ({ body: { revision: 's.1.x', elements: [] } }));
  const inRevit = inRevitAt(port);
  let goOn = () => {};
  const held = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  const reader = new LevelReader(files, async (path, task, priority, doing) => {
    if (doing === 'reading Level 3') await held;
    return inRevit(path, task, priority, doing);
  });
  const request = { path: PATH, context: contextOf(stories), views: [] };
  const tell = vi.fn();
  const others = reader.read({ ...request, levels: levels.slice(1), done: 1, tell });
  await vi.waitFor(() => expect(tell).toHaveBeenCalledTimes(1));
  await reader.read({ ...request, levels: levels.slice(0, 1), done: 0, tell });
  const progress = { level: 'Level 3', done: 2, total: 3 };
  expect(tell).toHaveBeenLastCalledWith(expect.objectContaining({ progress }));
  expect(reader.progressOf(PATH)).toEqual(progress);
  goOn();
  await others;
  expect(reader.progressOf(PATH)).toBeNull();
});
