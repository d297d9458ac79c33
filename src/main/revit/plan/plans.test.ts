import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PlanDocument } from '../../../shared/cad/plan';
import type { RevitPatch } from '../../../shared/cad/revit/link';
import { ScriptedPage, ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import { type RevitSimulator, startRevitSimulator } from '../../../simulators/revit/startRevitSimulator';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { AgentWork } from '../../cad/AgentWork';
import { createRevitBridge } from '../bridge';
import { RevitPlanFiles } from '../cache';
import { createRevitPages } from '../pages';
import type { RevitOpener, RevitPages, RevitPlans } from '../parts';
import { testFacts } from '../testing/facts';
import { createRevitPlans } from './plans';

let home: string;
let path: string;
let revit: RevitSimulator;
let plans: RevitPlans;
let pages: RevitPages;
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
  pages = createRevitPages(facts);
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

const prepare = (force = false, sender = page) =>
  plans.prepareRevitPlan(path, () => {}, { force, sender });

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
const placesOf = ({ elements }: PlanDocument, name: string) =>
  elements.filter(({ guid }) => guid === String(revit.idOf(name))).map(({ story }) => story);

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
