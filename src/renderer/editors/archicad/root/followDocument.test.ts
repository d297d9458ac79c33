import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ArchicadLiveState, ArchicadPlanPatch } from '../../../../shared/cad/archicad/link';
import type { PlanDocument } from '../../../../shared/cad/plan';
import type { PrepareOptions, PrepareResult } from '../../../../shared/records/models';
import { type FakeDolva, fakeDolva } from '../../../dev/fakeDolva';
import { type ShownToasts, spyOnToasts } from '../../../dev/spyOnToasts';
import { planElement, planOf } from '../../../plans/testing/planOf';
import { stalePlanNote } from '../../kit/followPlan';
import type { ArchicadEditorStore } from '../editorTypes';
import { createArchicadEditorStore } from '../store/createArchicadEditorStore';
import { followDocument } from './followDocument';
import { readingProgressOf } from './readingProgress';

const PATH = '/house.pln';

let page: FakeDolva;
let toasts: ShownToasts;
let store: ArchicadEditorStore;
let project: ReturnType<typeof followDocument>;
/** The plan file on disk. A text stands for a damaged file. */
let onDisk: PlanDocument | string;
let prepare: (options: PrepareOptions) => PrepareResult | Promise<PrepareResult>;
let watched: ArchicadLiveState | Promise<ArchicadLiveState>;

const ready = (source: string, message?: string): PrepareResult => ({
  status: 'ready',
  app: 'archicad',
  path: '/plan',
  source,
  ...(message && { message }),
});
const wall = (id: string, revision: string | null = 's1.1.a') =>
  planOf([planElement('Wall', id)], { revision, createdAt: '2027-01-01T12:00:00.000Z' });
const live = (patchedTo: string | null, changes: Partial<ArchicadLiveState> = {}) =>
  ({
    path: PATH,
    state: patchedTo === null ? 'offline' : 'live',
    revision: patchedTo,
    patchedTo,
    message: '',
    agentBusy: false,
    tracking: true,
    ...changes,
  }) as ArchicadLiveState;
const patch = (id: string, from: string, to: string): ArchicadPlanPatch => ({
  path: PATH,
  removed: [],
  pendingPolygons: 0,
  reach: { from, to },
  elements: [planElement('Wall', id)],
});
const bytesOnDisk = () =>
  new TextEncoder().encode(typeof onDisk === 'string' ? onDisk : JSON.stringify(onDisk));
const shown = () => store.getState().plan?.elements.map(({ guid }) => guid);
const requests = () =>
  page.calls.filter(({ method }) => method === 'models.preparePlan').map(({ args }) => args[1]);

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2027-01-01T13:00:00.000Z') });
  vi.stubGlobal('window', new EventTarget());
  toasts = spyOnToasts();
  onDisk = wall('a');
  prepare = () => ready('converted');
  watched = live('s1.1.a');
  page = fakeDolva({
    models: {
      watchArchicad: async () => watched,
      unwatchArchicad: async () => {},
      cancelPrepare: async () => {},
      preparePlan: async (_path, options = {}) => prepare(options),
    },
    archicad: { call: async () => ({ ok: true, result: { isTeamwork: true } }) },
    fs: {
      readFileBuffer: async () => bytesOnDisk(),
      readUrlBuffer: async () => bytesOnDisk(),
    },
  });
  globalThis.dolva = page.api;
  store = createArchicadEditorStore(PATH);
});

afterEach(() => {
  project.end();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const begin = async () => {
  project = followDocument(store);
  await vi.advanceTimersByTimeAsync(100);
};

test('a plan that was read while the connection started is read only once and then updated by patches', async () => {
  await begin();
  expect(store.getState()).toMatchObject({ phase: 'ready', teamwork: true });
  page.push('models.onArchicadPatch', patch('b', 's1.1.a', 's1.2.b'));
  page.push('models.onArchicadLive', live('s1.2.b'));
  await vi.advanceTimersByTimeAsync(1000);
  expect(shown()).toEqual(['a', 'b']);
  expect(requests()).toEqual([{}]);
});

test('patches that arrive while a plan is being read are applied to it, except those that it already contains', async () => {
  onDisk = wall('a', 's1.3.c');
  let finish = (_result: PrepareResult) => {};
  prepare = () => new Promise((resolve) => (finish = resolve));
  await begin();
  page.push('models.onPrepareProgress', { path: PATH, message: 'Reading the walls' });
  expect(readingProgressOf(store).getState().message).toBe('Reading the walls');
  page.push('models.onArchicadPatch', patch('old', 's1.1.a', 's1.2.b'));
  page.push('models.onArchicadPatch', patch('b', 's1.3.c', 's1.4.d'));
  finish(ready('converted'));
  await vi.advanceTimersByTimeAsync(100);
  expect(shown()).toEqual(['a', 'b']);
});

test('a stored plan from an earlier session is shown immediately and then read again', async () => {
  prepare = ({ needs }) => {
    if (needs) onDisk = wall('new', 's2.0.a');
    return ready(needs ? 'converted' : 'cache');
  };
  watched = live('s2.0.a');
  const plans: unknown[] = [];
  store.subscribe(({ plan }, before) => plan !== before.plan && plans.push(shown()));
  await begin();
  expect(plans).toEqual([['a'], ['new']]);
  // Archicad ends and starts again without the unsaved changes.
  page.push('models.onArchicadLive', live(null));
  prepare = () => ready('converted');
  onDisk = wall('saved', 's3.0.a');
  page.push('models.onArchicadLive', live('s3.0.a', { agentBusy: true }));
  await vi.advanceTimersByTimeAsync(5000);
  expect(shown()).toEqual(['new']);
  page.push('models.onArchicadLive', live('s3.0.a'));
  await vi.advanceTimersByTimeAsync(100);
  expect(shown()).toEqual(['saved']);
  expect(requests()).toEqual([{}, { needs: 's2.0.a' }, { needs: 's3.0.a' }]);
});

test('while no newer plan is available, a message says so and reading is retried automatically', async () => {
  await begin();
  prepare = () => ready('cache', 'Archicad shows a dialog.');
  page.push('models.onArchicadLive', live('s1.2.b'));
  await vi.advanceTimersByTimeAsync(100);
  expect(stalePlanNote(store.getState())).toMatch(
    /^Showing the plan as it was at .*12:00.*\. Archicad shows a dialog\.$/,
  );
  // Attempts follow after 2, 4, 8, 16, 30 and 30 seconds.
  await vi.advanceTimersByTimeAsync(95_000);
  expect(requests()).toHaveLength(8);
  expect(toasts.texts).toEqual([]);
  // A new session is read immediately.
  prepare = () => ready('converted');
  onDisk = wall('b', 's2.0.a');
  page.push('models.onArchicadLive', live('s2.0.a'));
  await vi.advanceTimersByTimeAsync(100);
  expect(shown()).toEqual(['b']);
  expect(stalePlanNote(store.getState())).toBeNull();
});

test.for(['later', ''])(
  'a connection with the invalid revision "%s" does not make the plan outdated',
  async (revision) => {
    watched = live(revision);
    await begin();
    await vi.advanceTimersByTimeAsync(60_000);
    expect(requests()).toEqual([{}]);
  },
);

test('a damaged stored plan is read again immediately', async () => {
  onDisk = '{"version":1,"elem';
  prepare = ({ force }) => {
    if (force) onDisk = wall('a');
    return ready(force ? 'converted' : 'cache');
  };
  await begin();
  expect(shown()).toEqual(['a']);
});

test('GUIDs in a plan from the web are converted to upper case', async () => {
  const guid = 'C0FFEE00-0000-4000-8000-00000000CAFE';
  onDisk = wall(guid.toLowerCase());
  store = createArchicadEditorStore('https://plans.example/house.pln');
  await begin();
  expect(shown()).toEqual([guid]);
});

test('a project that cannot be read shows the reason, and is read as soon as possible', async () => {
  prepare = () => ({ status: 'busy', app: 'archicad', path: PATH, message: 'Archicad is busy' });
  const phases: unknown[] = [];
  store.subscribe(({ phase }, before) => phase !== before.phase && phases.push(phase));
  await begin();
  expect(store.getState()).toMatchObject({ phase: 'blocked', prepared: { status: 'busy' } });
  prepare = () => Promise.reject(new Error("Error invoking remote method 'x': Error: No such file"));
  await vi.advanceTimersByTimeAsync(2000);
  expect(store.getState()).toMatchObject({ phase: 'error', error: 'No such file' });
  prepare = () => ready('converted');
  await vi.advanceTimersByTimeAsync(4000);
  expect(phases).toEqual(['blocked', 'error', 'ready']);

  prepare = () => Promise.reject(new Error('It is gone'));
  await project.refresh();
  expect(toasts.texts).toEqual(['Could not refresh from Archicad: It is gone']);
  expect(store.getState()).toMatchObject({ phase: 'ready', refreshing: false });
});
