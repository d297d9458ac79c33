import { utimesSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PlanDocument } from '../../../shared/cad/plan';
import type { RevitPatch } from '../../../shared/cad/revit/link';
import { ScriptedPage, ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import { type RevitSimulator, startRevitSimulator } from '../../../simulators/revit/startRevitSimulator';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { createDocumentPages, type DocumentPages } from '../../cad/DocumentPages';
import { createRevitBridge, withRevitLock } from '../bridge';
import { RevitPlanFiles, revitCacheFile } from '../cache';
import type { RevitOpener, RevitPlans } from '../parts';
import { testFacts } from '../testing/facts';
import { createRevitPlans } from './plans';

let home: string;
let path: string;
let revit: RevitSimulator;
let plans: RevitPlans;
let pages: DocumentPages;
let page: ScriptedPage;

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  home = temporaryFolder();
  path = join(home, 'House.rvt');
  revit = await startRevitSimulator({ port: 0, project: path });
  page = new ScriptedPage(1, new ScriptedShell());
  begin();
});
afterEach(() => revit.stop());

/** As after a start of the app. */
function begin(): void {
  const facts = testFacts({ home, ports: [revit.port] });
  const bridge = createRevitBridge(facts);
  pages = createDocumentPages(facts);
  const opener: RevitOpener = {
    async openRevitDocument(document) {
      const holder = await bridge.findRevitHolder(document);
      const message = 'Revit is not running.';
      return holder
        ? { ok: true, ...holder }
        : { ok: false, result: { status: 'offline', app: 'revit', message, path: document } };
    },
    cancelRevitOpen: () => {},
    startRevit: async () => null,
    isRevitRunning: async () => true,
  };
  plans = createRevitPlans(facts, { bridge, opener, pages });
}

const prepare = (force = false, sender = page) => plans.prepareRevitPlan(path, () => {}, { force, sender });

const planNow = async (): Promise<PlanDocument> => {
  const plan = await new RevitPlanFiles(home).readPlan(path);
  if (!plan) throw new Error('there is no plan');
  return plan;
};

const patchesOf = (to: ScriptedPage) =>
  to.pushed.flatMap(([key, patch]) => (key === 'MODELS_REVIT_PATCH' ? [patch as RevitPatch] : []));

/** With all levels. */
async function wholePlan(): Promise<PlanDocument> {
  await prepare();
  await vi.waitFor(() => expect(patchesOf(page).at(-1)?.progress).toMatchObject({ done: 3, total: 3 }));
  return planNow();
}

const asked = () => revit.requests.map(({ command }) => command);
async function patch(changed: readonly (string | number)[], deleted: readonly number[] = []) {
  const ids = changed.map((name) => (typeof name === 'number' ? name : revit.idOf(name)));
  const result = await plans.patchRevitPlan(path, revit.port, ids, deleted);
  if (!result) throw new Error('there is no plan');
  return result;
}

test('the level in front comes first, the others follow for all who asked', async () => {
  const [upper] = revit.document.levels().slice(1);
  revit.act('view', { name: upper?.name });
  const other = new ScriptedPage(2, new ScriptedShell());
  const [first, joined] = await Promise.all([prepare(), prepare(true, other)]);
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
  const told = patchesOf(page).flatMap(({ elements }) => elements.map(({ guid }) => guid));
  expect(whole.elements.filter(({ story }) => story !== 1).map(({ guid }) => guid)).toEqual(told);
  expect(whole.stories[0]).toMatchObject({ cutHeight: 1.2, viewScale: 100, viewSheet: { number: 'A101' } });
});

test('a plan serves until the document is another', async () => {
  await wholePlan();
  utimesSync(revitCacheFile(path, home, 'plan.json'), 0, 0);
  begin();
  expect(await prepare()).toMatchObject({ source: 'cache' });
  revit.act('move', { ids: ['F-01'], by: [1, 0, 0] });
  expect(await prepare()).toMatchObject({ source: 'converted' });
});

test('while Revit is closed or shows a dialog, the last plan serves', async () => {
  revit.act('dialog', { title: 'Save' });
  const message = 'Revit is waiting in a dialog: Save. Deal with it in Revit, then retry.';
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
    warning: 'Showing the last plan read from Revit. Revit is not running.',
  });
});

test('a level that can not be read is told of, and the next one follows', async () => {
  revit.act('fail', { command: 'snapshot/plan', after: 1, code: 500, message: 'No' });
  const { elements } = await wholePlan();
  expect(patchesOf(page)).toMatchObject([
    { elements: [], progress: { done: 2 } },
    { elements: [{ story: 2 }, {}, {}, {}, {}, {}, {}], progress: { done: 3 } },
  ]);
  expect(new Set(elements.map(({ story }) => story))).toEqual(new Set([0, 2]));
});

test('edits pass between the pages of the other levels', async () => {
  revit.act('delay', { command: 'snapshot/plan', ms: 50 });
  await prepare();
  const pages = () => asked().filter((command) => command === 'snapshot/plan').length;
  await withRevitLock(revit.port, async () => expect(pages()).toBe(2), 'high');
  await vi.waitFor(() => expect(patchesOf(page)).toHaveLength(2));
  expect(pages()).toBe(3);
});

test('a patch brings what Revit draws otherwise, and names what is gone', async () => {
  await wholePlan();
  const [wall, door] = [revit.idOf('IW-02'), revit.idOf('D-02')];
  const cutsOf = ({ elements }: Pick<PlanDocument, 'elements'>) =>
    elements.find(({ guid }) => guid === String(wall))?.cut?.length;
  expect(cutsOf(await planNow())).toBe(2);
  revit.act('delete', { ids: ['D-02'] });
  const { elements, ...rest } = await patch([wall, wall], [door]);
  expect(cutsOf({ elements })).toBe(1);
  const { revision } = revit.document;
  expect(rest).toEqual({ removed: [String(door)], deleted: [String(door)], revision });
  const plan = await planNow();
  expect(cutsOf(plan)).toBe(1);
  expect(plan.elements.some(({ guid }) => guid === String(door))).toBe(false);
  expect(plan.revision).toBe(revision);
});

test('a level that is renamed or moved keeps its floor, and goes only when it is deleted', async () => {
  const before = await wholePlan();
  const [, upper] = revit.document.levels();
  if (!upper) throw new Error('the house has one level');
  revit.act('rename', { ids: [upper.id], to: 'Bedrooms' });
  const renamed = await patch([upper.id]);
  expect(renamed).toMatchObject({ removed: [], addedLevels: [], stories: [{}, { name: 'Bedrooms' }, {}] });
  expect((await planNow()).elements).toHaveLength(before.elements.length);

  const { deleted = [] } = revit.act('delete', { ids: [upper.id] }) as {
    readonly deleted?: readonly number[];
  };
  expect((await patch([], deleted)).stories?.map(({ index }) => index)).toEqual([0, 2]);
  expect((await planNow()).elements.some(({ story }) => story === 1)).toBe(false);

  revit.act('undo');
  const added = await patch(deleted);
  expect(added).toMatchObject({ addedLevels: [upper.id], stories: [{}, { index: 3 }, {}] });
  expect(added.elements.map(({ story }) => story)).toContain(3);
});

test('levels are brought up to date when an editor asks, and new ones are read', async () => {
  await wholePlan();
  page.pushed.length = 0;
  pages.add(path, page, () => {});
  const [ground, upper] = revit.document.levels();
  expect(await plans.syncRevitLevels(path, revit.port)).toMatchObject({ added: [], removed: [] });
  revit.act('delete', { ids: [upper?.id] });
  expect(await plans.syncRevitLevels(path, revit.port)).toMatchObject({ added: [], removed: [upper?.id] });
  revit.act('undo');
  const synced = await plans.syncRevitLevels(path, revit.port);
  expect(synced).toMatchObject({ added: [upper?.id], stories: [{ revitId: ground?.id }, { index: 3 }, {}] });
  await vi.waitFor(() => expect(patchesOf(page)).toHaveLength(1));
  expect(patchesOf(page)).toMatchObject([{ progress: { level: upper?.name, done: 1, total: 1 } }]);
  expect((await planNow()).elements.filter(({ story }) => story === 3).length).toBeGreaterThan(20);
});
