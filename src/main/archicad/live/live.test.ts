import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ArchicadPlanPatch } from '../../../shared/cad/archicad/link';
import { Notice } from '../../../shared/lifecycle';
import { ScriptedPage, ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import type { ArchicadJournal, JournalStatus } from '../journal/ArchicadJournal';
import type { ChangeSet } from '../journal/ChangeLog';
import type { ProjectEvent } from '../journal/Connection';
import type { ArchicadJournals } from '../journal/journals';
import type { ArchicadPlans, PlanPatch } from '../plan/plans';
import { createArchicadLive } from './live';

const FILE = '/home/ada/House.pln';
const shell = new ScriptedShell();
let end = async () => {};

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(async () => {
  await end();
  vi.useRealTimers();
});

const NO_PATCH: PlanPatch = {
  elements: [],
  removed: [],
  pendingPolygons: [],
  elsewhere: [],
  undecided: [],
  isKept: true,
  isFromNewerPlan: false,
};

function begin() {
  const sets = new Notice<[ChangeSet]>();
  const events = new Notice<[ProjectEvent]>();
  const selections = new Notice<Parameters<Parameters<ArchicadJournal['onSelection']>[0]>>();
  let counter = 0;
  const status = { state: 'live' as const, message: '', port: 1, addon: null, agentBusy: false };
  // Only the members that a watch uses.
  const journal = {
    file: FILE,
    status: (): Partial<JournalStatus> => status,
    revision: () => ({ revision: `s.${counter}.0`, counter, session: 's', serial: '' }),
    reconnect: async () => {},
    noteChangeOfAll: () => {
      counter += 1;
    },
    onSet: sets.on,
    onProject: events.on,
    onSelection: selections.on,
    onStatus: new Notice().on,
  } as unknown as ArchicadJournal;
  const journals = {
    acquireJournal: vi.fn(async () => journal),
    releaseJournal: vi.fn(),
    stopAllJournals: vi.fn(async () => {}),
  };
  const plans = {
    readPlanPatch: vi.fn(async (..._asked: Parameters<ArchicadPlans['readPlanPatch']>) => NO_PATCH),
    readCachedPlan: vi.fn(async () => ({ stories: [{ level: 0 }] })),
    refreshPlanStories: vi.fn(async (..._asked: Parameters<ArchicadPlans['refreshPlanStories']>) => ({
      stories: [{ index: 0, name: 'Ground floor', level: 0, height: 3 }],
      haveMoved: false,
    })),
    refreshPlanAttributes: vi.fn(async (..._asked: Parameters<ArchicadPlans['refreshPlanAttributes']>) => ({
      attributes: { penTable: 'Office' },
      zones: ['Z'],
    })),
    floorPlanInFront: vi.fn(async () => true),
  };
  const live = createArchicadLive({
    journals: journals as unknown as ArchicadJournals,
    plans: plans as unknown as ArchicadPlans,
  });
  end = live.stopAllArchicadWatches;
  const change = (lists: Partial<ChangeSet>) => {
    counter += 1;
    const set = { added: [], modified: [], deleted: [], op: null, label: null, checkpoint: false };
    sets.emit({ ...set, source: 'archicad', counter, revision: `s.${counter}.0`, at: '', ...lists });
  };
  return { live, journals, plans, change, events, selections, status };
}

const pushedTo = (page: ScriptedPage, channel: string) =>
  page.pushed.filter(([key]) => key === `MODELS_ARCHICAD_${channel}`).map(([, record]) => record);
const patchesOf = (page: ScriptedPage) => pushedTo(page, 'PATCH') as readonly ArchicadPlanPatch[];
const idsNamed = (count: number) => Array.from({ length: count }, (_, index) => `ID-${index}`);

function leave(page: ScriptedPage): void {
  page.destroyed = true;
  page.onDestroyed.emit();
}

test('pages share a watch, each with its own path, and it ends with the last of them', async () => {
  const { live, journals, change } = begin();
  const first = new ScriptedPage(1, shell);
  const second = new ScriptedPage(2, shell);
  await live.watchArchicadProject(FILE, first);
  const state = await live.watchArchicadProject(FILE, second, '~/House.pln');
  expect(state).toMatchObject({ path: '~/House.pln', document: 'open', revision: 's.0.0' });
  expect(journals.acquireJournal).toHaveBeenCalledTimes(1);
  change({ deleted: ['A'] });
  expect(pushedTo(first, 'EVENT')).toMatchObject([{ path: FILE, ids: ['A'] }]);
  expect(pushedTo(second, 'EVENT')).toMatchObject([{ path: '~/House.pln' }]);
  leave(first);
  expect(live.archicadViewerWatching(FILE)).toBe(true);
  live.unwatchArchicadProject(FILE, second);
  expect(live.archicadViewerWatching(FILE)).toBe(false);
  await vi.runAllTimersAsync();
  expect(journals.releaseJournal).toHaveBeenCalledTimes(1);
});

test('no watch remains if its page closes while it starts, or if it fails to start', async () => {
  const { live, journals } = begin();
  const page = new ScriptedPage(1, shell);
  const watching = live.watchArchicadProject(FILE, page);
  leave(page);
  await watching;
  expect(live.archicadViewerWatching(FILE)).toBe(false);
  expect(journals.releaseJournal).toHaveBeenCalledTimes(1);
  journals.acquireJournal.mockRejectedValueOnce(new Error('no port'));
  await expect(live.watchArchicadProject(FILE, new ScriptedPage(2, shell))).rejects.toThrow('no port');
  expect(live.archicadViewerWatching(FILE)).toBe(false);
});

test('reads changes that are made at the same time together', async () => {
  const { live, plans, change } = begin();
  const page = new ScriptedPage(1, shell);
  await live.watchArchicadProject(FILE, page);
  change({ added: ['NEW'], modified: idsNamed(700) });
  change({ deleted: ['NEW'] });
  await vi.advanceTimersByTimeAsync(100);
  expect(pushedTo(page, 'EVENT')[0]).toMatchObject({ ids: { length: 500 }, truncated: true });
  expect(plans.readPlanPatch.mock.calls).toEqual([
    [FILE, idsNamed(700), ['NEW'], { from: 's.0.0', to: 's.2.0' }],
  ]);
  expect(patchesOf(page)).toMatchObject([{ reach: { from: 's.0.0', to: 's.2.0' } }]);
  expect(live.revisionToModel(FILE)).toBe('s.2.0');

  // The agent has read the plan again in between, so the pages load all of it.
  plans.readPlanPatch.mockResolvedValueOnce({ ...NO_PATCH, isFromNewerPlan: true });
  change({ modified: ['A'] });
  await vi.advanceTimersByTimeAsync(100);
  expect(patchesOf(page)).toHaveLength(1);
  expect(pushedTo(page, 'LIVE').at(-1)).toMatchObject({ patchedTo: 's.3.0' });

  // Elements that only appear in a section are not part of the 3D model.
  plans.readPlanPatch.mockResolvedValueOnce({ ...NO_PATCH, elsewhere: ['FAR'] });
  change({ modified: ['FAR'] });
  await vi.advanceTimersByTimeAsync(100);
  expect(pushedTo(page, 'LIVE').at(-1)).toMatchObject({ patchedTo: 's.4.0', modelTo: 's.3.0' });
});

test('a change of stories reads no elements', async () => {
  const { live, plans, events, status } = begin();
  const page = new ScriptedPage(1, shell);
  await live.watchArchicadProject(FILE, page);
  events.emit({ event: 'ChangeProjectDB', cause: 'StoriesEdited', sequence: 1 });
  await vi.advanceTimersByTimeAsync(100);
  expect(patchesOf(page)).toMatchObject([{ elements: [], stories: [{ name: 'Ground floor' }] }]);
  expect(plans.readPlanPatch).not.toHaveBeenCalled();

  // The agent can raise a story and read the plan again before the pages hear of it.
  status.agentBusy = true;
  events.emit({ event: 'ChangeProjectDB', cause: 'StoriesEdited', sequence: 2 });
  await vi.advanceTimersByTimeAsync(100);
  plans.readCachedPlan.mockResolvedValue({ stories: [{ level: 1 }] });
  status.agentBusy = false;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(plans.refreshPlanStories).toHaveBeenLastCalledWith(FILE, [{ level: 0 }]);

  // If the elements have moved with their stories, the pages must read the plan again.
  plans.refreshPlanStories.mockResolvedValueOnce({ stories: [], haveMoved: true });
  events.emit({ event: 'ChangeProjectDB', cause: 'StoriesEdited', sequence: 3 });
  await vi.advanceTimersByTimeAsync(100);
  expect(patchesOf(page)).toHaveLength(3);
  expect(patchesOf(page).at(-1)).toMatchObject({ stories: [], reach: { to: 's.0.0' } });
  expect(pushedTo(page, 'LIVE').at(-1)).toMatchObject({ patchedTo: 's.1.0', modelTo: 's.1.0' });
});

test('after an edit of attributes, the zones that contain them are read again', async () => {
  const { live, plans } = begin();
  const page = new ScriptedPage(1, shell);
  await live.watchArchicadProject(FILE, page);
  live.noteArchicadAttributesEdited(FILE);
  await vi.advanceTimersByTimeAsync(100);
  expect(patchesOf(page)).toMatchObject([{ attributes: { penTable: 'Office' } }, {}]);
  expect(plans.readPlanPatch.mock.calls.map(([, changed]) => changed)).toEqual([['Z']]);
});

test('attributes count as shown only once a patch has brought them to the pages', async () => {
  const { live, plans, change } = begin();
  await live.watchArchicadProject(FILE, new ScriptedPage(1, shell));
  plans.readPlanPatch.mockRejectedValueOnce(new Error('busy'));
  change({ modified: ['A'] });
  live.noteArchicadAttributesEdited(FILE);
  await vi.advanceTimersByTimeAsync(10_000);
  live.noteArchicadAttributesEdited(FILE);
  await vi.advanceTimersByTimeAsync(100);
  const shown = plans.refreshPlanAttributes.mock.calls.map(([, lists]) => lists);
  expect(shown).toEqual([{}, {}, { penTable: 'Office' }]);
});

test('reads the attributes again when the user returns to a page, and sends only what has changed', async () => {
  const { live, plans } = begin();
  const page = new ScriptedPage(1, shell);
  await live.watchArchicadProject(FILE, page);
  await vi.advanceTimersByTimeAsync(100);
  expect(plans.refreshPlanAttributes).not.toHaveBeenCalled();
  plans.refreshPlanAttributes.mockResolvedValue({ attributes: {} as { penTable: string }, zones: [] });
  await live.watchArchicadProject(FILE, page);
  await vi.advanceTimersByTimeAsync(100);
  expect(plans.refreshPlanAttributes).toHaveBeenCalledTimes(1);
  expect(patchesOf(page)).toEqual([]);
});

test('retries changes that can’t be read, and leaves them to the pages in the end', async () => {
  const { live, plans, change } = begin();
  const page = new ScriptedPage(1, shell);
  await live.watchArchicadProject(FILE, page);
  plans.readPlanPatch.mockRejectedValue(new Error('busy'));
  change({ modified: ['A', 'B'] });
  await vi.advanceTimersByTimeAsync(100);
  change({ deleted: ['B'] });
  await vi.advanceTimersByTimeAsync(30_000);
  expect(plans.readPlanPatch.mock.calls.map(([, ...ids]) => ids.slice(0, 2))).toEqual([
    [['A', 'B'], []],
    ...Array.from({ length: 3 }, () => [['A'], ['B']]),
  ]);
  const unread = { patchedTo: 's.0.0', planProblem: expect.stringMatching(/changes could not be read/) };
  expect(pushedTo(page, 'LIVE')).toMatchObject([
    unread,
    unread,
    unread,
    { patchedTo: 's.2.0', planProblem: null },
  ]);

  plans.readPlanPatch.mockResolvedValue(NO_PATCH);
  change({ modified: ['C'] });
  await vi.advanceTimersByTimeAsync(100);
  expect(patchesOf(page)).toMatchObject([{ reach: { from: 's.2.0', to: 's.3.0' } }]);
  expect(pushedTo(page, 'LIVE').at(-1)).toMatchObject({ patchedTo: 's.3.0' });

  // A damaged plan file can't be patched.
  plans.readPlanPatch.mockResolvedValue(null as unknown as PlanPatch);
  change({ modified: ['D'] });
  await vi.advanceTimersByTimeAsync(100);
  expect(patchesOf(page)).toHaveLength(1);
  expect(pushedTo(page, 'LIVE').at(-1)).toMatchObject({ patchedTo: 's.4.0' });
});

test('reads nothing while an agent is working, and treats earlier 3D models as out of date', async () => {
  const { live, plans, change, status } = begin();
  const page = new ScriptedPage(1, shell);
  await live.watchArchicadProject(FILE, page);
  status.agentBusy = true;
  change({ modified: ['A'] });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(plans.readPlanPatch).not.toHaveBeenCalled();
  expect(live.revisionToModel(FILE)).toBe('s.1.0');
  status.agentBusy = false;
  await vi.advanceTimersByTimeAsync(5000);
  expect(plans.readPlanPatch).toHaveBeenCalledWith(FILE, ['A'], [], { from: 's.0.0', to: 's.1.0' });
});

test('reads elements without an outline again once the floor plan is active', async () => {
  const { live, plans, change } = begin();
  const page = new ScriptedPage(1, shell);
  await live.watchArchicadProject(FILE, page);
  plans.floorPlanInFront.mockResolvedValueOnce(false);
  plans.readPlanPatch.mockResolvedValueOnce({ ...NO_PATCH, pendingPolygons: ['A'], undecided: ['B'] });
  change({ added: ['A', 'B'] });
  await vi.advanceTimersByTimeAsync(7000);
  expect(patchesOf(page)).toMatchObject([{ pendingPolygons: 2 }]);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(patchesOf(page)).toMatchObject([{}, { pendingPolygons: 0 }]);
  expect(plans.readPlanPatch).toHaveBeenLastCalledWith(FILE, ['A', 'B'], [], {
    from: 's.1.0',
    to: 's.1.0',
  });
});

test('reports selections by the user, but not those that Archicad makes after an edit', async () => {
  const { live, change, selections } = begin();
  const page = new ScriptedPage(1, shell);
  await live.watchArchicadProject(FILE, page);
  const select = (...guids: string[]) =>
    selections.emit({ sequence: 1, guids, truncated: false, selectedCount: guids.length });
  change({ added: ['NEW'] });
  select('NEW');
  select('NEW', 'OLD');
  await vi.advanceTimersByTimeAsync(2300);
  select('NEW');
  await vi.advanceTimersByTimeAsync(300);
  expect(pushedTo(page, 'SELECTION')).toMatchObject([
    { guids: ['NEW'], isByUser: false },
    { guids: ['NEW', 'OLD'], isByUser: false },
    { guids: ['NEW', 'OLD'], isByUser: true },
    { guids: ['NEW'], isByUser: false },
    { guids: ['NEW'], isByUser: true },
  ]);
});
