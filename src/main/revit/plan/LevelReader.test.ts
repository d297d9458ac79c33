import { expect, test, vi } from 'vitest';
import type { PlanDocument, PlanElement } from '../../../shared/cad/plan';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { createDocumentPages } from '../../cad/live/DocumentPages';
import { answerAsRevit, inRevitAt } from '../testing/answerAsRevit';
import { LevelReader } from './LevelReader';
import { RevitPlanFiles } from './RevitPlanFiles';

const PATH = '/home/ada/House.rvt';

test('an element that changes while its level is read keeps its new state', async () => {
  const files = new RevitPlanFiles(temporaryFolder());
  const stories = [{ index: 0, name: 'Ground', level: 0, height: 3, revitId: 1 }];
  const patched = { guid: '5', story: 0, type: 'Object', id: 'new' } as PlanElement;
  // The cast is safe, because the reader uses only these fields.
  const plan = { version: 1, stories, elements: [patched], revision: 's.2.x' } as unknown as PlanDocument;
  await files.writePlanPackage(PATH, plan, []);

  const record = { level_id: 1, kind: 'instance', type: 'old', bbox: { min: [0, 0, 0], max: [1, 1, 1] } };
  const { port } = await answerAsRevit(({ body }) => {
    const isFirst = (body as { readonly cursor: unknown }).cursor === null;
    if (isFirst) return { body: { revision: 's.1.x', elements: [{ ...record, id: 5 }], next_cursor: '1' } };
    reader.notePatched(PATH, ['5', '7']);
    return { body: { revision: 's.2.x', elements: [6, 7].map((id) => ({ ...record, id })) } };
  });
  const pages = { ...createDocumentPages(), push: vi.fn() };
  const reader = new LevelReader({ files, inRevit: inRevitAt(port), pages });
  reader.start(PATH);
  await vi.waitFor(() => expect(pages.push).toHaveBeenCalledOnce());

  expect((await files.readPlan(PATH))?.elements).toMatchObject([patched, { guid: '6', id: 'old' }]);
  expect(pages.push.mock.calls).toMatchObject([
    [PATH, 'MODELS_REVIT_PATCH', { elements: [patched, { guid: '6' }], progress: { done: 1, total: 1 } }],
  ]);
  expect((await files.readPlanCache(PATH))?.meta).toMatchObject({ complete: true, levelsDone: [1] });
});
