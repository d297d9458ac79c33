import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PlanDocument } from '../../../../shared/cad/plan';
import { NO_DETAILS } from '../../../../shared/cad/revit/details';
import type { Revit3DPatchResult, RevitLiveState, RevitViewPlan } from '../../../../shared/cad/revit/link';
import type { PrepareResult } from '../../../../shared/records/models';
import { type FakeDolva, fakeDolva } from '../../../dev/fakeDolva';
import { type ShownToasts, spyOnToasts } from '../../../dev/spyOnToasts';
import { planElement, planOf } from '../../../plans/testing/planOf';
import type { RevitDocStore, RevitEditor } from '../editorTypes';
import { createRevitDocStore } from '../store/createRevitDocStore';
import { lacksDetails } from '../store/readers';
import { followDocument } from './followDocument';
import { followModel3d } from './followModel3d';
import { followSelection } from './followSelection';
import { followViewPlans } from './followViewPlans';
import { followViews } from './followViews';

const PATH = '/house.rvt';

let page: FakeDolva;
let toasts: ShownToasts;
let store: RevitDocStore;
let document: ReturnType<typeof followDocument> | undefined;
let stops: (() => void)[];
/** The plan on disk, and the result of preparing it. */
let onDisk: PlanDocument;
let prepare: (force: boolean) => PrepareResult | Promise<PrepareResult>;
let watched: RevitLiveState;
let status: object | null;
let views: readonly { readonly id: number; readonly name: string }[];
let patch3d: () => Revit3DPatchResult;

const state = () => store.getState();
const ready: PrepareResult = { status: 'ready', app: 'revit', path: '/plan', source: 'converted' };
const live = (changes: Partial<RevitLiveState> = {}) =>
  ({
    path: PATH,
    state: 'live',
    revision: 's1.1.a',
    patchedTo: 's1.1.a',
    message: '',
    agentBusy: false,
    savedAt: null,
    activeView: { id: 1, name: 'Level 1', type: 'FloorPlan', level_id: 10 },
    workshared: false,
    ...changes,
  }) as RevitLiveState;
const asked = (method: string) => page.calls.filter((call) => call.method === method).length;
const shown = () => state().plan?.elements.map(({ guid }) => guid);

beforeEach(() => {
  vi.stubGlobal('window', new EventTarget());
  toasts = spyOnToasts();
  const stories = [{ index: 0, name: 'Level 1', level: 0, height: 3, revitId: 10, revitViewId: 1 }];
  onDisk = planOf([planElement('Wall', '1')], { app: 'revit', revision: 's1.1.a', stories });
  [prepare, watched, status, stops] = [() => ready, live(), { bridge: { implemented_phase: 5 } }, []];
  patch3d = () => ({ status: 'none' });
  views = [];
  page = fakeDolva({
    models: {
      preparePlan: async (_path, options) => prepare(options?.force === true),
      cancelPrepare: async () => {},
      watchRevit: async () => watched,
      unwatchRevit: async () => {},
      patchRevit3D: async () => patch3d(),
      readRevitViewPlan: async () => ({
        status: 'none',
        message: 'Level 1 has no reflected ceiling plan in Revit.',
      }),
    },
    revit: {
      async call({ route, body }) {
        if (!status) return { ok: false, code: 'offline', status: 0, message: 'Not open' };
        const ids = (body?.ids ?? []) as readonly number[];
        const elements = ids.filter((id) => id < 100).map((id) => ({ id, parameters: {} }));
        return {
          ok: true,
          port: 1,
          data: { ...(route === 'status' && status), views, elements, revision: 's1.1.a' },
        };
      },
    },
    fs: { readFileBuffer: async () => new TextEncoder().encode(JSON.stringify(onDisk)) },
  });
  globalThis.dolva = page.api;
  store = createRevitDocStore(PATH);
});

afterEach(() => {
  document?.end();
  for (const stop of stops) stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const open = () => {
  document = followDocument(store, { syncLevels: async () => {} }, () => null);
  return document;
};
const isReady = () =>
  vi.waitFor(() => expect(state()).toMatchObject({ phase: 'ready', catalogLoaded: true }));

test('if reading levels stops, the whole model is read again and replaces the incomplete plan', async () => {
  open();
  await isReady();
  const nothing = { path: PATH, elements: [], removed: [], revision: null };
  page.push('models.onRevitPatch', { ...nothing, progress: { level: 'Roof', done: 1, total: 3 } });
  expect(state().levelProgress).not.toBeNull();
  onDisk = { ...onDisk, elements: [planElement('Wall', '2')] };
  page.push('models.onRevitPatch', { ...nothing, isPartial: true });
  await vi.waitFor(() => expect(shown()).toEqual(['2']));
  expect(asked('models.preparePlan')).toBe(2);
  expect(state()).toMatchObject({ levelProgress: null, planRefreshes: 1 });

  // Revit is busy and has returned only one level.
  prepare = () => ({ ...ready, source: 'cache', isPartial: true, message: 'Revit is busy' });
  page.push('models.onRevitLive', live({ patchedTo: 's2.1.a' }));
  await vi.waitFor(() => expect(state().unread).toBe('Revit is busy'));
  expect(shown()).toEqual(['2']);
});

test('data that Revit could not return while it was closed, or may have changed, is requested when it is back', async () => {
  [status, watched] = [null, live({ state: 'offline', activeView: null, revision: null })];
  open();
  await isReady();
  expect(state().status).toBeNull();
  state().setDetails(new Map([['1', NO_DETAILS]]));
  status = { bridge: { implemented_phase: 1 } };
  page.push('models.onRevitLive', live());
  expect(lacksDetails(state(), '1')).toBe(true);
  await vi.waitFor(() => expect(state().status?.bridge?.implemented_phase).toBe(1));
  expect(toasts.texts).toEqual([expect.stringMatching(/at Phase 1: viewing works/)]);
});

test('a view activated in Revit is opened in the tab, unless a tool is running', async () => {
  open();
  await isReady();
  const activate = (id: number, type: string, name = 'Other', level_id: number | null = null) =>
    page.push('models.onRevitLive', live({ activeView: { id, type, name, level_id } }));
  const active = () => state().activeViewId;
  activate(2, 'ThreeD', '{3D}');
  expect(active()).toBe('3d');
  activate(1, 'FloorPlan', 'Level 1', 10);
  expect(active()).toBe('plan:0');
  state().setTool('wall');
  activate(3, 'Section');
  expect(active()).toBe('plan:0');
  state().setTool(null);
  activate(4, 'Schedule');
  expect(active()).toBe('plan:0');
  activate(5, 'FloorPlan', 'Furniture', 10);
  expect(active()).toBe('view:5');
});

test('the note about a dialog in Revit disappears once the dialog is closed', async () => {
  open();
  await isReady();
  vi.useFakeTimers();
  status = { modal: { open: true } };
  state().setHostDialog('Revit waits in a dialog');
  await vi.advanceTimersByTimeAsync(3100);
  expect(state().hostDialog).not.toBeNull();
  status = { modal: { open: false } };
  await vi.advanceTimersByTimeAsync(3100);
  expect(state().hostDialog).toBeNull();
});

test('details of the selection are read from Revit, and requested again while Revit is busy', async () => {
  stops.push(followSelection(store));
  state().setPlan(onDisk, null);
  state().setSelected(['1', '100']);
  await vi.waitFor(() => expect(state().details.get('1')?.record).toMatchObject({ id: 1 }));
  expect(state().details.get('100')?.record).toBeNull();
  status = null;
  state().setSelected(['1', '2']);
  await vi.waitFor(() => expect(state().details.get('2')?.record).toBeNull());
  expect(state().details.get('1')?.record).toMatchObject({ id: 1 });

  vi.useFakeTimers();
  state().setLive(live());
  state().setSelected(['3']);
  await vi.advanceTimersByTimeAsync(1000);
  status = {};
  await vi.advanceTimersByTimeAsync(3000);
  expect(state().details.get('3')?.record).toMatchObject({ id: 3 });
  state().noteReplaced();
  expect(state().details.get('3')?.record).toMatchObject({ id: 3 });
  await vi.advanceTimersByTimeAsync(1000);
  expect(lacksDetails(state(), '3')).toBe(false);
});

test('a selection with known details doesn’t wait for a busy Revit that was asked about an earlier one', async () => {
  vi.useFakeTimers();
  stops.push(followSelection(store));
  state().setPlan(onDisk, null);
  state().setLive(live());
  state().setDetails(new Map([['1', NO_DETAILS]]));
  const busy = { ok: false, code: 'busy', status: 0, message: 'Revit is busy' } as const;
  vi.spyOn(dolva.revit, 'call').mockImplementationOnce(
    () => new Promise((resolve) => setTimeout(() => resolve(busy), 1000)),
  );
  state().setSelected(['2']);
  await vi.advanceTimersByTimeAsync(500);
  state().setSelected(['1']);
  expect(state().detailsLoading).toBe(true);
  await vi.advanceTimersByTimeAsync(5000);
  expect(state().detailsLoading).toBe(false);
});

test('details are read again if Revit connects while it fails to return them', async () => {
  vi.useFakeTimers();
  stops.push(followSelection(store));
  state().setPlan(onDisk, null);
  state().setLive(live({ state: 'offline' }));
  const busy = { ok: false, code: 'busy', status: 0, message: 'Revit is busy' } as const;
  vi.spyOn(dolva.revit, 'call').mockImplementationOnce(
    () => new Promise((resolve) => setTimeout(() => resolve(busy), 1000)),
  );
  state().setSelected(['2']);
  await vi.advanceTimersByTimeAsync(500);
  state().setLive(live());
  await vi.advanceTimersByTimeAsync(5000);
  expect(state().details.get('2')?.record).toMatchObject({ id: 2 });
});

test('the details of a selection are all read, unless it is very large', async () => {
  vi.useFakeTimers();
  stops.push(followSelection(store));
  state().setPlan(onDisk, null);
  const select = async (count: number) => {
    state().setSelected(Array.from({ length: count }, (_, at) => String(1000 * count + at)));
    await vi.advanceTimersByTimeAsync(1000);
    return state().details.size;
  };
  expect(await select(150)).toBe(150);
  expect(await select(700)).toBe(150 + 60);
});

test('a view that could not be updated shows a message and is read again', async () => {
  vi.useFakeTimers();
  const ready = { status: 'ready', elements: [], viewId: 7 } as unknown as RevitViewPlan;
  vi.spyOn(dolva.models, 'readRevitViewPlan')
    .mockResolvedValueOnce({ status: 'failed', message: 'Revit did not answer' })
    .mockResolvedValueOnce({ ...ready, warning: 'Showing this view as it was read last.' } as RevitViewPlan)
    .mockResolvedValue(ready);
  stops.push(followViewPlans(store));
  state().setPlan(onDisk, null);
  state().openView({ id: 'planview:7', kind: 'ceiling', story: 0, title: 'Ceiling', viewId: 7 });
  const messages: unknown[] = [];
  for (const _ of [1, 2, 3]) {
    await vi.advanceTimersByTimeAsync(3500);
    messages.push(state().viewPlans.get('planview:7')?.message);
  }
  expect(messages).toEqual(['Showing this view as it was read last.', undefined, undefined]);
  expect(dolva.models.readRevitViewPlan).toHaveBeenCalledTimes(3);
  expect(toasts.texts).toEqual(['Revit did not answer']);
  vi.useRealTimers();
});

test('the plan of a single view is read when it is first shown, and again after a refresh', async () => {
  stops.push(followViewPlans(store));
  state().setPlan(onDisk, null);
  state().openView({ id: 'planview:7', kind: 'ceiling', story: 0, title: 'Ceiling', viewId: 7 });
  await vi.waitFor(() => expect(state().viewPlans.get('planview:7')?.status).toBe('none'));
  state().activateView('plan:0');
  state().activateView('planview:7');
  state().noteReplaced();
  state().setPlan(onDisk, null);
  await vi.waitFor(() => expect(asked('models.readRevitViewPlan')).toBe(2));
  const requests = page.calls.filter(({ method }) => method === 'models.readRevitViewPlan');
  expect(requests.map(({ args }) => args.slice(1))).toEqual([
    [{ story: 0, viewId: 7, kind: 'ceiling' }, false],
    [{ story: 0, viewId: 7, kind: 'ceiling' }, true],
  ]);
  expect(toasts.texts).toEqual([]);
});

test('the 3D model is patched after a series of edits, and exported again if patching fails', async () => {
  vi.useFakeTimers();
  const stats = { deltaElements: 1, deltaTriangles: 12, patches: 1, baseTriangles: 1000 };
  const applyPatch = vi.fn(async () => stats);
  stops.push(followModel3d(store, () => ({ applyPatch }) as unknown as ReturnType<RevitEditor['model']>));
  state().setPlan(onDisk, null);
  state().activateView('3d');
  patch3d = () => ({ status: 'ready' }) as Revit3DPatchResult;
  state().setModelLoad('loaded');
  await vi.advanceTimersByTimeAsync(0);
  expect(applyPatch).toHaveBeenCalledTimes(1);

  const edit = () =>
    state().applyPatch({ path: PATH, elements: [], removed: ['9'], revision: null, pending3d: true });
  edit();
  await vi.advanceTimersByTimeAsync(700);
  edit();
  await vi.advanceTimersByTimeAsync(700);
  expect(applyPatch).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(100);
  expect(applyPatch).toHaveBeenCalledTimes(2);
  expect(state().modelRefresh).toBe(0);

  applyPatch.mockResolvedValue({ ...stats, deltaTriangles: 300_001 });
  edit();
  await vi.advanceTimersByTimeAsync(800);
  expect(state().modelRefresh).toBe(1);
  patch3d = () => ({ status: 'failed', message: '' });
  state().activateView('plan:0');
  edit();
  await vi.advanceTimersByTimeAsync(800);
  expect(state()).toMatchObject({ stale3d: true, modelRefresh: 1 });
  state().activateView('3d');
  await vi.advanceTimersByTimeAsync(0);
  expect(state()).toMatchObject({ stale3d: false, modelRefresh: 2 });
});

test('open views are renamed and closed as in Revit, and new views are listed', async () => {
  views = [
    { id: 7, name: 'Section A' },
    { id: 8, name: 'Section B' },
  ];
  open();
  await isReady();
  stops.push(followViews(store));
  for (const { id, name } of views) {
    state().openView({ id: `view:${id}`, kind: 'image', story: null, title: name, viewId: id });
  }
  const titles = () => state().openViews.map(({ title }) => title);
  const change = { path: PATH, kind: 'change', ids: [7], truncated: false, revision: 's1.2.a' };

  views = [{ id: 7, name: 'Long Section' }];
  page.push('models.onRevitEvent', change);
  await vi.waitFor(() => expect(titles()).toEqual(['Level 1', '{3D}', 'Long Section']));

  views = [...views, { id: 9, name: 'New Plan' }];
  page.push(
    'models.onRevitLive',
    live({ activeView: { id: 9, name: 'New Plan', type: 'Other', level_id: 10 } }),
  );
  await vi.waitFor(() => expect(state().views.map(({ name }) => name)).toContain('New Plan'));
});
