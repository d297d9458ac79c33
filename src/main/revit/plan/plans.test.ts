import { utimesSync, writeFileSync } from 'node:fs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PlanDocument } from '../../../shared/cad/plan';
import type { RevitPatch } from '../../../shared/cad/revit/link';
import { ScriptedPage, ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import type { RevitSimulator } from '../../../simulators/revit/startRevitSimulator';
import { withRevitLock } from '../bridge';
import { revitCacheFile } from '../cache';
import { openRevit } from '../simulated/openRevit';
import { createRevitPlans, type RevitPlans } from './plans';
import { RevitPlanFiles } from './RevitPlanFiles';

let open: Awaited<ReturnType<typeof openRevit>>;
let path: string;
let revit: RevitSimulator;
let plans: RevitPlans;
let page: ScriptedPage;

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  open = await openRevit();
  ({ path, revit } = open);
  page = new ScriptedPage(1, new ScriptedShell());
  open.pages.add(path, page, () => {});
  begin();
});
afterEach(() => plans.cancelRevitPrepare(path));

/** Creates the plans without anything in memory, as after a start of the app. */
function begin(): void {
  plans = createRevitPlans(open.facts, open);
}

const prepare = (force = false) => plans.prepareRevitPlan(path, () => {}, { force });

const planNow = async (): Promise<PlanDocument> => {
  const plan = await new RevitPlanFiles(open.home).readPlan(path);
  if (!plan) throw new Error('there is no plan');
  return plan;
};

const unreadLevels = async () =>
  (await new RevitPlanFiles(open.home).levels(path)).unread.map(({ revitId }) => revitId);

const patchesOf = (to: ScriptedPage) =>
  to.pushed
    .flatMap(([key, patch]) => (key === 'MODELS_REVIT_PATCH' ? [patch as RevitPatch] : []))
    // Leaves out messages that only report the progress.
    .filter(({ revision }) => revision !== null);

/** Returns the plan after all levels have been read. */
async function wholePlan(): Promise<PlanDocument> {
  await prepare();
  await vi.waitFor(() => expect(patchesOf(page).at(-1)?.progress).toMatchObject({ done: 3, total: 3 }));
  return planNow();
}

async function patch(changed: readonly (string | number)[], deleted: readonly number[] = []) {
  const ids = changed.map((name) => (typeof name === 'number' ? name : revit.idOf(name)));
  const { revision: from = null } = await planNow();
  const result = await plans.patchRevitPlan(path, ids, deleted, { from, to: revit.document.revision });
  if (!result) throw new Error('there is no plan');
  return result;
}

test('the agent gets the plan of a document in which it is working, and the user is told to wait', async () => {
  vi.spyOn(open.bridge, 'revitAgentBusy').mockResolvedValue(true);
  const [user, agent] = await Promise.all([
    prepare(),
    plans.prepareRevitPlan(path, () => {}, { ofAgent: true }),
  ]);
  expect([user.status, agent.status]).toEqual(['busy', 'ready']);
});

test('the open level is read first, and all pages get the others later', async () => {
  const [upper] = revit.document.levels().slice(1);
  revit.act('view', { name: upper?.name });
  const other = new ScriptedPage(2, new ScriptedShell());
  open.pages.add(path, other, () => {});
  const [first, joined] = await Promise.all([prepare(), prepare(true)]);
  expect(first).toMatchObject({ status: 'ready', source: 'converted', app: 'revit' });
  expect(joined).toBe(first);
  const plan = await planNow();
  expect(plan).toMatchObject({ projectName: 'House', activeStory: 1, units: 'm' });
  expect(new Set(plan.elements.map(({ story }) => story))).toEqual(new Set([1]));
  expect(await prepare()).toMatchObject({ source: 'cache' });

  await vi.waitFor(() => expect(patchesOf(other)).toHaveLength(2));
  expect(patchesOf(page)).toEqual(patchesOf(other));
  expect(patchesOf(page)).toMatchObject([
    { path, progress: { done: 2, total: 3 } },
    { progress: { done: 3, total: 3 }, stories: plan.stories.map(({ name }) => ({ name })) },
  ]);
  const whole = await planNow();
  const patchedIds = patchesOf(page).flatMap(({ elements }) => elements.map(({ guid }) => guid));
  expect(whole.elements.filter(({ story }) => story !== 1).map(({ guid }) => guid)).toEqual(patchedIds);
  expect(whole.stories[0]).toMatchObject({ cutHeight: 1.2, viewScale: 100, viewSheet: { number: 'A101' } });
});

test('a cached plan is used until the document changes', async () => {
  await wholePlan();
  utimesSync(revitCacheFile(path, open.home, 'plan.json'), 0, 0);
  begin();
  expect(await prepare()).toMatchObject({ source: 'cache' });
  const [chair, sofa] = ['F-01', 'F-02'].map((name) => String(revit.idOf(name)));
  const boxOfChair = async () =>
    (await planNow()).elements.find(({ guid }) => guid === chair)?.box?.xMin ?? Number.NaN;
  const before = await boxOfChair();
  revit.act('move', { ids: ['F-01'], by: [1, 0, 0] });
  revit.act('delete', { ids: ['F-02'] });
  // No event reported these changes, so they come from Revit's history.
  expect(await prepare()).toMatchObject({ source: 'cache' });
  expect((await boxOfChair()) - before).toBeCloseTo(1);
  expect((await planNow()).elements.some(({ guid }) => guid === sofa)).toBe(false);
  revit.act('restart');
  expect(await prepare()).toMatchObject({ source: 'converted' });
});

test('a damaged plan is read again', async () => {
  await wholePlan();
  begin();
  writeFileSync(revitCacheFile(path, open.home, 'plan.json'), '{"version":1,"elem');
  expect(await prepare()).toMatchObject({ source: 'converted' });
  expect((await planNow()).elements).not.toHaveLength(0);
});

test('the last plan is shown while Revit is closed or shows a dialog', async () => {
  revit.act('dialog', { title: 'Save' });
  const message = 'Revit is waiting in a dialog: Save. Deal with it in Revit: loading goes on by itself.';
  expect(await prepare()).toEqual({ status: 'busy', app: 'revit', path, message });
  revit.act('dialog', { title: null });
  await wholePlan();
  revit.act('dialog', { title: 'Save' });
  expect(await prepare(true)).toMatchObject({ source: 'cache' });
  revit.act('dialog', { title: null });
  revit.act('fail', { command: 'views', code: 500, message: 'Out of memory' });
  const warning = 'Showing the last plan read from Revit; reading it again failed: Out of memory';
  expect(await prepare(true)).toMatchObject({ source: 'cache', warning });
  revit.act('close');
  expect(await prepare(true)).toMatchObject({
    warning: 'Showing the last plan read from Revit. The document is not open.',
  });
});

/** Waits for patches and skips the pauses between them, while Revit still gets the time to respond. */
async function waitForPatches(count: number): Promise<readonly RevitPatch[]> {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(1000);
    expect(patchesOf(page)).toHaveLength(count);
  });
  vi.useRealTimers();
  return patchesOf(page);
}

test.each([
  ['that cannot be read is tried again after the others', 500, [2, 1]],
  ['waits while Revit shows a dialog', 503, [1, 2]],
])('a level %s', async (_what, code, levels) => {
  revit.act('fail', { command: 'snapshot/plan', after: 1, code, message: 'No' });
  const names = revit.document.levels().map(({ name }) => name);
  await prepare();
  const patches = await waitForPatches(levels.length);
  expect(patches.map(({ progress }) => progress?.level)).toEqual(levels.map((level) => names[level]));
  expect(patches.at(-1)).toMatchObject({ progress: { done: 3, total: 3 } });
  expect(new Set((await planNow()).elements.map(({ story }) => story))).toEqual(new Set([0, 1, 2]));
});

test('edits can run between the pages of further levels', async () => {
  revit.act('delay', { command: 'snapshot/plan', ms: 50 });
  await prepare();
  const pages = () => open.sent('snapshot/plan').length;
  await vi.waitFor(() => expect(pages()).toBe(2), { interval: 5 });
  await withRevitLock(revit.port, async () => expect(pages()).toBe(2), 'high');
  await vi.waitFor(() => expect(patchesOf(page)).toHaveLength(2));
  expect(pages()).toBe(3);
});

test('changes that no event reported don’t restart the reading of further levels', async () => {
  revit.act('delay', { command: 'snapshot/plan', ms: 50 });
  await prepare();
  revit.act('draw');
  const { revision: needs } = revit.document;
  expect(await plans.prepareRevitPlan(path, () => {}, { needs })).toMatchObject({
    source: 'cache',
  });
  expect((await planNow()).revision).toBe(needs);
  await vi.waitFor(() => expect(patchesOf(page).at(-1)?.progress).toMatchObject({ done: 3, total: 3 }));
  expect(open.sent('views')).toHaveLength(1);
});

test('a patch has the elements that Revit draws differently, and the ids of deleted ones', async () => {
  await wholePlan();
  const wall = revit.idOf('IW-02');
  const door = revit.idOf('D-02');
  const cutsOf = ({ elements }: Pick<PlanDocument, 'elements'>) =>
    elements.find(({ guid }) => guid === String(wall))?.cut?.length;
  expect(cutsOf(await planNow())).toBe(2);
  revit.act('delete', { ids: ['D-02'] });
  const { elements, ...rest } = await patch([wall, wall], [door]);
  expect(cutsOf({ elements })).toBe(1);
  const { revision } = revit.document;
  expect(rest).toMatchObject({ removed: [String(door)], deleted: [String(door)], revision, isKept: true });
  const plan = await planNow();
  expect(cutsOf(plan)).toBe(1);
  expect(plan.elements.some(({ guid }) => guid === String(door))).toBe(false);
  expect(plan.revision).toBe(revision);
});

test('pages get changes even if the disk is full, and the stored plan keeps its old revision', async () => {
  const { revision } = await wholePlan();
  vi.spyOn(RevitPlanFiles.prototype, 'writePlanPackage').mockRejectedValueOnce(new Error('ENOSPC'));
  revit.act('move', { ids: ['F-01'], by: [1, 0, 0] });
  const chair = { guid: String(revit.idOf('F-01')) };
  expect(await patch(['F-01'])).toMatchObject({ elements: [chair], isKept: false });
  expect((await planNow()).revision).toBe(revision);
});

test('a renamed level keeps its story, a moved one is read again, and a deleted one is removed', async () => {
  const before = await wholePlan();
  const [, upper] = revit.document.levels();
  if (!upper) throw new Error('the house has one level');
  revit.act('rename', { ids: [upper.id], to: 'Bedrooms' });
  const renamed = await patch([upper.id]);
  expect(renamed).toMatchObject({ removed: [], stories: [{}, { name: 'Bedrooms' }, {}] });
  expect((await planNow()).elements).toHaveLength(before.elements.length);
  // Another request has updated the stored plan first, but the open pages still lack the name.
  revit.act('rename', { ids: [upper.id], to: 'Attic' });
  expect(await prepare()).toMatchObject({ source: 'cache' });
  expect((await patch([upper.id])).stories).toMatchObject([{}, { name: 'Attic' }, {}]);

  revit.act('set', { ids: [upper.id], LEVEL_ELEV: 3.5 });
  await patch([upper.id]);
  expect(await unreadLevels()).toEqual([upper.id]);

  const { deleted = [] } = revit.act('delete', { ids: [upper.id] }) as {
    readonly deleted?: readonly number[];
  };
  expect((await patch([], deleted)).stories?.map(({ index }) => index)).toEqual([0, 2]);
  expect((await planNow()).elements.some(({ story }) => story === 1)).toBe(false);

  revit.act('undo');
  const added = await patch(deleted);
  expect(added).toMatchObject({ stories: [{}, { index: 3 }, {}] });
  expect(await unreadLevels()).toEqual([upper.id]);
  expect(added.elements.map(({ story }) => story)).toContain(3);
});

test('levels are updated when an editor asks, and new ones are read', async () => {
  await wholePlan();
  page.pushed.length = 0;
  const [ground, upper] = revit.document.levels();
  expect(await plans.syncRevitLevels(path)).toMatchObject({ added: [], removed: [] });
  revit.act('delete', { ids: [upper?.id] });
  expect(await plans.syncRevitLevels(path)).toMatchObject({ added: [], removed: [upper?.id] });
  revit.act('undo');
  const synced = await plans.syncRevitLevels(path);
  expect(synced).toMatchObject({ added: [upper?.id], stories: [{ revitId: ground?.id }, { index: 3 }, {}] });
  await vi.waitFor(() => expect(patchesOf(page)).toHaveLength(1));
  expect(patchesOf(page)).toMatchObject([{ progress: { level: upper?.name, done: 3, total: 3 } }]);
  expect((await planNow()).elements.filter(({ story }) => story === 3).length).toBeGreaterThan(20);
});
