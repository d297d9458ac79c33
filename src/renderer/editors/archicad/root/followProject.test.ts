import { toast } from 'sonner';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ArchicadLiveState, ArchicadPlanPatch } from '../../../../shared/cad/archicad/link';
import type { PlanDocument } from '../../../../shared/cad/plan';
import type { PrepareResult } from '../../../../shared/records/models';
import { type FakeDolva, fakeDolva } from '../../../dev/fakeDolva';
import { planElement, planOf } from '../../../plans/testing/planOf';
import type { ArchicadEditorStore } from '../editorTypes';
import { createArchicadEditorStore } from '../store/createArchicadEditorStore';
import { type FollowedProject, followProject } from './followProject';

const PATH = '/house.pln';

let page: FakeDolva;
let store: ArchicadEditorStore;
let project: FollowedProject;
/** The plan on disk, and what is said of it. */
let onDisk: PlanDocument;
let prepare: (force: boolean) => PrepareResult | Promise<PrepareResult>;
let watched: ArchicadLiveState | Promise<ArchicadLiveState>;

const ready = (source: string): PrepareResult => ({
  status: 'ready',
  app: 'archicad',
  path: '/plan',
  source,
});
const live = (changes: Partial<ArchicadLiveState> = {}) =>
  ({
    path: PATH,
    state: 'live',
    revision: 's1.1.a',
    message: '',
    agentBusy: false,
    tracking: true,
    ...changes,
  }) as ArchicadLiveState;
const patch = (...ids: string[]): ArchicadPlanPatch => ({
  path: PATH,
  removed: [],
  pendingPolygons: 0,
  revision: 's1.2.b',
  pending3d: false,
  elements: ids.map((id) => planElement('Wall', id)),
});
const shown = () => store.getState().plan?.elements.map(({ guid }) => guid);
const prepared = () => page.calls.filter(({ method }) => method === 'models.preparePlan').length;

beforeEach(() => {
  vi.stubGlobal('window', new EventTarget());
  onDisk = planOf([planElement('Wall', 'a')]);
  prepare = () => ready('converted');
  watched = live();
  page = fakeDolva({
    models: {
      watchArchicad: async () => watched,
      unwatchArchicad: async () => {},
      cancelPrepare: async () => {},
      preparePlan: async (_path, options) => prepare(options?.force === true),
    },
    archicad: { call: async () => ({ ok: true, result: { isTeamwork: true } }) },
    fs: { readFileBuffer: async () => new TextEncoder().encode(JSON.stringify(onDisk)) },
  });
  globalThis.dolva = page.api;
  store = createArchicadEditorStore(PATH);
});

afterEach(() => {
  project.end();
  vi.unstubAllGlobals();
});

test('what changes while the plan is read is not lost', async () => {
  let finish = (_result: PrepareResult) => {};
  prepare = () => new Promise((resolve) => (finish = resolve));
  project = followProject(store);
  await vi.waitFor(() => expect(prepared()).toBe(1));
  page.push('models.onPrepareProgress', { path: PATH, message: 'Reading the walls' });
  expect(store.getState().progressLines).toEqual(['Reading the walls']);
  page.push('models.onArchicadPatch', patch('b'));
  finish(ready('converted'));
  await vi.waitFor(() => expect(shown()).toEqual(['a', 'b']));
  expect(store.getState().teamwork).toBe(true);
});

test('a project whose link comes later than its plan is read once', async () => {
  let follow = (_live: ArchicadLiveState) => {};
  watched = new Promise((resolve) => (follow = resolve));
  prepare = () => ({ ...ready('converted'), revision: 's1.0.a' });
  project = followProject(store);
  await vi.waitFor(() => expect(store.getState().phase).toBe('ready'));
  follow(live());
  await vi.waitFor(() => expect(store.getState().live?.state).toBe('live'));
  expect(prepared()).toBe(1);
});

test('a plan from before the link shows at once, and is then read anew', async () => {
  prepare = (force) => {
    if (force) onDisk = planOf([planElement('Wall', 'new')]);
    return ready(force ? 'converted' : 'cache');
  };
  const plans: unknown[] = [];
  store.subscribe(({ plan }, before) => plan !== before.plan && plans.push(shown()));
  project = followProject(store);
  await vi.waitFor(() => expect(plans).toEqual([['a'], ['new']]));
  page.push('models.onArchicadLive', live());
  expect(prepared()).toBe(2);

  // Archicad ends and is started again, without what was not saved.
  page.push('models.onArchicadLive', live({ state: 'offline', revision: null }));
  expect(shown()).toEqual(['new']);
  onDisk = planOf([planElement('Wall', 'saved')]);
  prepare = () => ready('converted');
  page.push('models.onArchicadLive', live({ revision: 's2.0.c' }));
  await vi.waitFor(() => expect(shown()).toEqual(['saved']));
});

test('a kept plan may spell its elements as an older version did', async () => {
  const guid = 'C0FFEE00-0000-4000-8000-00000000CAFE';
  onDisk = planOf([planElement('Wall', guid.toLowerCase())]);
  prepare = () => ready('cache');
  project = followProject(store);
  await vi.waitFor(() => expect(shown()).toEqual([guid]));
});

test('a project that can not be read says why, and can be tried again', async () => {
  prepare = () => ({ status: 'busy', app: 'archicad', path: PATH, message: 'Archicad is busy' });
  project = followProject(store);
  await vi.waitFor(() =>
    expect(store.getState()).toMatchObject({ phase: 'blocked', prepared: { status: 'busy' } }),
  );
  prepare = () => Promise.reject(new Error("Error invoking remote method 'x': Error: No such file"));
  project.retry();
  await vi.waitFor(() => expect(store.getState()).toMatchObject({ phase: 'error', error: 'No such file' }));
  prepare = () => ready('converted');
  project.retry();
  await vi.waitFor(() => expect(store.getState().phase).toBe('ready'));

  const complaint = vi.spyOn(toast, 'error').mockReturnValue('');
  prepare = () => Promise.reject(new Error('It is gone'));
  await project.refresh();
  expect(complaint).toHaveBeenCalledWith('Could not refresh from Archicad: It is gone');
  expect(store.getState()).toMatchObject({ phase: 'ready', refreshing: false });
});
