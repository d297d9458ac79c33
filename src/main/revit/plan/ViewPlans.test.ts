import { readdirSync } from 'node:fs';
import { beforeEach, expect, test, vi } from 'vitest';
import type { RevitViewPlan, RevitViewPlanRequest } from '../../../shared/cad/revit/link';
import type { RevitSimulator } from '../../../simulators/revit/startRevitSimulator';
import { revitCacheDirFor } from '../cache';
import { openRevit } from '../simulated/openRevit';
import { REVIT_ATTRIBUTES } from './attributes';
import { readLevelList } from './patchPlan';
import { RevitPlanFiles } from './RevitPlanFiles';
import { storiesFromLevels } from './stories';
import { ViewPlans } from './ViewPlans';

let open: Awaited<ReturnType<typeof openRevit>>;
let path: string;
let revit: RevitSimulator;
let files: RevitPlanFiles;
let views: ViewPlans;
/** Id of the view that shows the furniture. */
let furniture: number;

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  open = await openRevit();
  ({ path, revit } = open);
  furniture = revit.document.views().find(({ name }) => name === 'Furniture Layout')?.id ?? -1;
  files = new RevitPlanFiles(open.home);
  begin();
  const stories = storiesFromLevels(await readLevelList(open.bridge.inRevit, path));
  const plan = {
    ...REVIT_ATTRIBUTES,
    version: 1,
    source: path,
    projectName: '',
    createdAt: '',
    app: 'revit',
  } as const;
  const rest = { stories, activeStory: 0, elements: [], undrawnTypes: {}, warnings: [] };
  await files.writePlanPackage(path, { ...plan, ...rest }, []);
});

/** Creates the views without anything in memory, as after a start of the app. */
function begin(): void {
  views = new ViewPlans({ ...open, files });
}

const prepare = (request: Partial<RevitViewPlanRequest> = {}, force = false) =>
  views.prepare(path, { story: 0, kind: 'floor', viewId: furniture, ...request }, force);
/** Patches the views with the latest change in Revit. */
const patch = (changed: readonly number[], deleted: readonly number[] = []) => {
  const { session, counter, revision } = open.revit.document;
  return views.patch({ path, changed, deleted, reach: { from: `${session}.${counter - 1}`, to: revision } });
};

const elementIn = (view: RevitViewPlan, id: number) =>
  view.status === 'ready' ? view.elements.find(({ guid }) => guid === String(id)) : undefined;
const reads = () => open.sent('snapshot/plan').length;

test('a view has its own plan, with its annotations', async () => {
  const view = await prepare();
  expect(view).toMatchObject({
    status: 'ready',
    source: 'read',
    viewName: 'Furniture Layout',
    scale: 50,
    sheet: null,
  });
  const texts =
    view.status === 'ready' ? view.elements.flatMap(({ annotation }) => annotation?.text ?? []) : [];
  expect(texts).toEqual(['Furniture by the client']);
  const ceiling = await prepare({ kind: 'ceiling', viewId: null });
  expect(ceiling).toMatchObject({ status: 'ready', kind: 'ceiling', cutHeight: 2.3 });

  begin();
  const before = reads();
  expect(await prepare()).toMatchObject({ source: 'cache' });
  expect(reads()).toBe(before);
  revit.act('close');
  const warning = 'Showing this view as it was read last. Revit does not have this document open.';
  expect(await prepare({}, true)).toMatchObject({ source: 'cache', warning });
});

test.each<[Partial<RevitViewPlanRequest>, Partial<RevitViewPlan>]>([
  [{ story: 9 }, { status: 'failed', message: 'This level is not in the plan package.' }],
  [
    { story: 2, kind: 'ceiling', viewId: null },
    { status: 'none', message: 'Roof has no reflected ceiling plan in Revit.' },
  ],
  [
    { viewId: '../../../plan' as unknown as number },
    { status: 'failed', message: 'There is no such view in Revit.' },
  ],
  [
    { kind: '../../../plan' as 'floor', viewId: null },
    { status: 'failed', message: 'There is no such view in Revit.' },
  ],
])('reports why a view cannot be shown: %j', async (request, answer) => {
  expect(await prepare(request)).toEqual(answer);
  expect(readdirSync(revitCacheDirFor(path, open.home)).sort()).toEqual(['plan.json', 'plan.meta.json']);
});

test('the message for an older bridge names the view that it reads', async () => {
  revit.act('bridge', { phase: 4 });
  const message =
    'This Revit bridge reads Ground Floor only through its working view "Ground Floor" (reading other floor plans needs Phase 5).';
  expect(await prepare()).toEqual({ status: 'failed', message });
});

test('a requested view follows the document, and is read again after a failed patch', async () => {
  const chair = revit.idOf('F-01');
  const sofa = revit.idOf('F-02');
  const first = await prepare();
  revit.act('delete', { ids: [sofa] });
  const { revision } = revit.document;
  expect(await patch([], [sofa])).toMatchObject([{ story: 0, removed: [String(sofa)], revision }]);
  expect(elementIn(await prepare(), sofa)).toBeUndefined();

  revit.act('move', { ids: [chair], by: [1, 0, 0] });
  revit.act('fail', { command: 'snapshot/plan', code: 500, message: 'No' });
  expect(await patch([chair])).toEqual([]);
  revit.act('move', { ids: ['IW-02'], by: [0.1, 0, 0] });
  // This patch lacks the chair, so pages have to notice that the view is stale.
  expect(await patch([revit.idOf('IW-02')])).toMatchObject([{ revision }]);
  const now = await prepare();
  expect(now).toMatchObject({ source: 'read', revision: revit.document.revision });
  const [old, moved] = [first, now].map((view) => elementIn(view, chair)?.box?.xMin ?? 0);
  expect((moved ?? 0) - (old ?? 0)).toBeCloseTo(1);
});

test('a view is read again after its level has moved', async () => {
  await prepare();
  const [ground] = revit.document.levels();
  revit.act('set', { ids: [ground?.id], LEVEL_ELEV: 0.5 });
  await patch([ground?.id ?? 0]);
  expect(await prepare()).toMatchObject({ source: 'read', revision: revit.document.revision });
});
