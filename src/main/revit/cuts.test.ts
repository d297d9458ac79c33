import { beforeEach, expect, test, vi } from 'vitest';
import type { PlanDocument } from '../../shared/cad/plan';
import type { RevitPatch } from '../../shared/cad/revit/link';
import type { RevitOpsResult } from '../../shared/cad/revit/operations';
import { ScriptedPage, ScriptedShell } from '../../shell/scripted/ScriptedShell';
import { cutEachRequest } from '../cad/testing/cutEachRequest';
import { onTestEnd } from '../cad/testing/onTestEnd';
import { createRevitCalls } from './calls';
import { createRevitEditing } from './edits/edits';
import { createRevitLive } from './live/live';
import { createRevitModels } from './models/models';
import { createRevitPlans } from './plan/plans';
import { RevitPlanFiles } from './plan/RevitPlanFiles';
import { openRevit } from './simulated/openRevit';

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

/** Opens a house whose plan is shown and followed by a page. */
async function begin() {
  const open = await openRevit();
  const { facts, bridge, journals, pages, opener, path, home, revit } = open;
  const plans = createRevitPlans(facts, { bridge, pages, opener });
  const models = createRevitModels(facts, { bridge, opener, plans });
  const live = createRevitLive(facts, { bridge, journals, pages, plans, models });
  const edits = createRevitEditing({ bridge, journals, live });
  onTestEnd(live.stopAllRevitLiveLinks);
  const page = new ScriptedPage(1, new ScriptedShell());
  await plans.prepareRevitPlan(path, () => {}, {});
  const files = new RevitPlanFiles(home);
  await vi.waitFor(async () => expect((await files.readPlanCache(path))?.meta?.complete).toBe(true));
  const look = () => live.watchRevitDocument(path, page);
  await look();

  const chair = revit.idOf('F-01');
  const boxIn = (plan: PlanDocument | null) =>
    plan?.elements.find(({ guid }) => guid === String(chair))?.box?.xMin ?? Number.NaN;
  const first = boxIn(await files.readPlan(path));
  const start = revit.document.elements.get(chair);
  /** Whether the chair was moved in Revit. */
  const isMoved = () => revit.document.elements.get(chair)?.shape !== start?.shape;
  const isMovedInPlan = async () => Math.abs(boxIn(await files.readPlan(path)) - first) > 0.5;
  const revisions = async () => [(await files.readPlan(path))?.revision, revit.document.revision];
  return { ...open, edits, live, look, page, chair, isMoved, isMovedInPlan, revisions };
}

type World = Awaited<ReturnType<typeof begin>>;

const move = ({ edits, path, chair }: World) => {
  const changes = { move: { by: [1, 0, 0] } };
  const operations = [{ op: 'revit.update', element_ids: [chair], changes }];
  return edits.revitEditCall(path, 'ops', { key: 'k', operations }, [chair], 'revit.update');
};

const undo = ({ edits, live, path }: World) => {
  const expected = { revision: live.revitLiveState(path)?.revision };
  return edits.revitEditCall(path, 'undo', { key: 'u', steps: 1, expected }, [], 'revit.undo');
};

/** Waits until the plan has the change and reports the latest revision. */
async function settled({ isMoved, isMovedInPlan, revisions }: World) {
  await expect.poll(isMovedInPlan).toBe(isMoved());
  const [shown, now] = await revisions();
  expect(shown).toBe(now);
}

async function expectTruth({ journals, path }: World, { status }: RevitOpsResult, isDone: boolean) {
  if (status !== 'unknown') expect(status === 'ok').toBe(isDone);
  const own = (await journals.readRevitJournal(path)).filter(({ result }) => result !== 'observed');
  const expectedResults = { ok: ['applied', 'replayed', 'posted'], unknown: ['unknown'] }[String(status)] ?? [
    'failed',
  ];
  // The journal stays empty if the edit failed before Revit was asked for it.
  if (status !== 'offline' && own.length > 0) expect(expectedResults).toContain(own.at(-1)?.result);
}

test('plan, journal, undo and Revit agree, whichever request of an edit gets lost', async () => {
  await cutEachRequest({
    begin,
    programOf: ({ revit }) => revit,
    async run(world) {
      const outcome = await move(world);
      // Requests that follow the edit may get lost as well.
      await settled(world);
      return outcome;
    },
    async check(world, outcome) {
      await expectTruth(world, outcome, world.isMoved());
      if (!world.isMoved()) return;
      expect(await undo(world)).toMatchObject({ status: 'ok' });
      await expect.poll(world.isMoved).toBe(false);
      await settled(world);
    },
  });
});

test.each([
  ['a lost event', 'lose-events', {}],
  ['a shortened list of ids', 'cut-lists', { most: 0 }],
  ['a subscription that Revit forgot', 'forget-listeners', {}],
])('%s hides no change', async (_what, action, fields) => {
  const world = await begin();
  world.revit.act(action, fields);
  world.revit.act('move', { ids: ['F-01'], by: [1, 0, 0] });
  await settled(world);
  // The journal has the change once, whether it came from an event or from the history.
  await expect
    .poll(() => world.journals.readRevitJournal(world.path))
    .toMatchObject([{ kind: 'doc-changed', source: 'revit', revision_after: world.revit.document.revision }]);
});

test.each([
  ['after a restart of Revit', 'restart', {}],
  ['where an older bridge keeps no history', 'fail', { command: 'index/changes', code: 404 }],
])('%s the pages read everything again', async (_when, action, fields) => {
  const { revit, page, look } = await begin();
  revit.act('lose-events');
  revit.act('move', { ids: ['F-01'], by: [1, 0, 0] });
  revit.act(action, fields);
  await look();
  const patchedTo = revit.document.revision;
  await expect
    .poll(() => page.pushed)
    .toContainEqual(['MODELS_REVIT_LIVE', expect.objectContaining({ patchedTo })]);
  const patches = page.pushed.flatMap(([channel, patch]) =>
    channel === 'MODELS_REVIT_PATCH' ? [patch as RevitPatch] : [],
  );
  expect(patches.filter(({ reach }) => reach)).toEqual([]);
});

test('a change that Revit rolls back counts as rejected', async () => {
  const world = await begin();
  world.revit.act('roll-back');
  expect(await move(world)).toMatchObject({ status: 'rejected', message: 'Revit took the change back' });
  expect(world.isMoved()).toBe(false);
});

test('pages learn what keeps Revit busy, and at once when a call finds that it has ended', async () => {
  const world = await begin();
  const { revit, page, facts, bridge, path } = world;
  const lastState = () => page.pushed.findLast(([channel]) => channel === 'MODELS_REVIT_LIVE')?.[1];
  revit.act('delay', { command: 'ops', ms: 3500, times: 1 });
  const moving = move(world);
  const waitsFor = { what: 'changing the model', since: expect.any(String) };
  await expect.poll(lastState).toMatchObject({ state: 'live', waitsFor });
  await moving;
  await expect.poll(lastState).toMatchObject({ waitsFor: null });

  revit.act('move', { ids: ['F-01'], by: [1, 0, 0] });
  revit.act('dialog', { title: 'Save Project' });
  const planProblem = expect.stringMatching(/^Revit is busy/);
  await expect.poll(lastState).toMatchObject({ state: 'live', planProblem });
  revit.act('dialog', { title: null });
  await expect.poll(lastState).toMatchObject({ planProblem: null });

  await revit.stop();
  const calls = createRevitCalls(facts, bridge);
  expect(await calls.revitReadCall({ path, route: 'levels' })).toMatchObject({ code: 'offline' });
  await expect.poll(lastState).toMatchObject({ state: 'offline' });
});
