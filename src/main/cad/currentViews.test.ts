import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeDolva } from '../../renderer/dev/fakeDolva';
import { followDocument } from '../../renderer/editors/archicad/root/followDocument';
import { createArchicadEditorStore } from '../../renderer/editors/archicad/store/createArchicadEditorStore';
import { isPlanStale } from '../../renderer/editors/kit/followPlan';
import { followDocument as followRevit } from '../../renderer/editors/revit/root/followDocument';
import { createRevitDocStore } from '../../renderer/editors/revit/store/createRevitDocStore';
import { followDocument as followRhino } from '../../renderer/editors/rhino/root/followDocument';
import { SnapFinder } from '../../renderer/editors/rhino/snaps/RhinoSnapFinder';
import { createRhinoDocStore } from '../../renderer/editors/rhino/store/createRhinoDocStore';
import { glbOf } from '../../renderer/models/loading/gltf/testing/glbOf';
import { CHANNELS } from '../../shared/channels';
import type { ChannelArguments, PushKey } from '../../shared/dolvaApi';
import type { Stop } from '../../shared/lifecycle';
import type { PrepareOptions, PrepareResult } from '../../shared/records/models';
import { ScriptedPage, ScriptedShell } from '../../shell/scripted/ScriptedShell';
import { isUnderWine } from '../../shell/testing/systems';
import { startArchicadSimulator } from '../../simulators/archicad/startArchicadSimulator';
import type { RunningProgram } from '../../simulators/frame/startProgram';
import { Document as RevitDocument } from '../../simulators/revit/Document';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { createArchicadInstances } from '../archicad/instances';
import { createArchicadJournals } from '../archicad/journal/journals';
import { createArchicadLive } from '../archicad/live/live';
import { createArchicadOpener } from '../archicad/opening/opener';
import { createArchicadPlans } from '../archicad/plan/plans';
import { testFacts as archicadFacts } from '../archicad/testing/facts';
import { createRevitLive } from '../revit/live/live';
import { createRevitModels } from '../revit/models/models';
import { createRevitPlans } from '../revit/plan/plans';
import { openRevit } from '../revit/simulated/openRevit';
import { createRhinoLive } from '../rhino/live/live';
import { openRhino } from '../rhino/simulated/openRhino';
import { createDocumentPages } from './live/DocumentPages';
import { onTestEnd } from './testing/onTestEnd';

/** A document that is open in a simulated program, and the parts of the core that serve its tab. */
interface World {
  readonly path: string;
  readonly program: RunningProgram;
  /** File in which the agent's scripts record the document that they work in. */
  readonly agentState: string;
  /** The plan file in the core's data, or null for a program without plans. */
  readonly planFile: string | null;
  /** Name of a request whose failure makes reading the document fail. */
  readonly reading: string;
  /** Name of a request that is only sent when the whole document is read again. */
  readonly readsWhole: string;
  prepare(options: PrepareOptions): Promise<PrepareResult>;
  cancel(): void;
  /** Draws a new element in the program. */
  draw(): void;
  /** Returns the ids of the program's elements. */
  inProgram(): readonly string[];
  openTab(): Tab;
}

interface Tab {
  /** Returns the ids of the elements on screen, or null while the view reports that it is out of date. */
  shown(): readonly string[] | null;
  refresh(): void;
  readonly end: Stop;
}

/** The model names the unit of the simulated document. A model in another unit would be exported again. */
const SHAPES = glbOf([{ name: 'a', extras: { id: 'a' }, mesh: 0 }], [{}], { unit_scale_m: 0.001 });

const worlds = new Map<string, World & { readonly answers: Record<string, (...args: never[]) => unknown> }>();

/** A page that forwards pushed messages to the views under test. */
class FollowingPage extends ScriptedPage {
  override push<Key extends PushKey>(key: Key, ...args: ChannelArguments<Key>): void {
    const { namespace, method } = CHANNELS[key];
    // Delayed, as messages over a socket are.
    setImmediate(() => page.push(`${namespace}.${method}`, ...args));
  }
}

let page: ReturnType<typeof fakeDolva>;

beforeEach(() => {
  vi.stubGlobal('window', new EventTarget());
  for (const method of ['warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  const asked =
    (name: string) =>
    async (path: string, ...args: unknown[]) =>
      worlds.get(path)?.answers[name]?.(...(args as never[]));
  const models = Object.fromEntries(
    [
      ['watchArchicad', 'watch'],
      ['watchRevit', 'watch'],
      ['watchRhino', 'watch'],
      ['unwatchArchicad', 'unwatch'],
      ['unwatchRevit', 'unwatch'],
      ['unwatchRhino', 'unwatch'],
      ['patchRhino3D', 'patch3d'],
    ].map(([method = '', name = '']) => [method, asked(name)]),
  );
  page = fakeDolva({
    models: {
      ...models,
      preparePlan: async (path, options = {}) => worlds.get(path)?.prepare(options) as Promise<PrepareResult>,
      prepare: async (path, options = {}) => worlds.get(path)?.prepare(options) as Promise<PrepareResult>,
      cancelPrepare: async (path) => worlds.get(path)?.cancel(),
    },
    archicad: { call: async () => ({ ok: false, code: 'offline', message: '' }) },
    revit: { call: async () => ({ ok: false, code: 'offline', status: 0, message: '' }) },
    rhino: { read: asked('read') as typeof dolva.rhino.read },
    fs: {
      // Loading the real 3D model would take too long, and no case depends on it.
      readFileBuffer: async (path) => (path.endsWith('.glb') ? SHAPES : new Uint8Array(readFileSync(path))),
      stat: async () => ({ exists: true, kind: 'file', size: 1, ext: '', name: '', mime: null, mtimeMs: 0 }),
    },
  });
  globalThis.dolva = page.api;
});

const agentState = (home: string, name: string) => join(home, 'Dolva', 'chats', 'c', 'intermediate', name);
const newPage = () => new FollowingPage(1, new ScriptedShell());

async function openArchicad(): Promise<World> {
  const home = temporaryFolder();
  const path = join(home, 'House.pln');
  const archicad = await startArchicadSimulator({ port: 0, project: path });
  onTestEnd(() => archicad.stop());
  const facts = archicadFacts({ home });
  const instances = createArchicadInstances(facts, [archicad.port]);
  const journals = createArchicadJournals(facts, instances);
  const opener = createArchicadOpener(facts, { instances, journals });
  const plans = createArchicadPlans(facts, { instances, opener, journals });
  const live = createArchicadLive({ journals, plans });
  onTestEnd(() => live.stopAllArchicadWatches());
  let tab = newPage();
  const world = {
    path,
    program: archicad,
    agentState: agentState(home, 'archicad-state.json'),
    planFile: (await plans.prepareArchicadPlan(path, () => {}, {})).path,
    reading: 'GetStories',
    readsWhole: 'GetLayerAttributes',
    prepare: (options: PrepareOptions) => plans.prepareArchicadPlan(path, () => {}, options),
    cancel: () => plans.cancelArchicadPlan(path),
    draw: () => void archicad.act('draw', { like: ['IW-01'], by: [20, 0] }),
    inProgram: () => archicad.house.elementsIn(archicad.house.window.database).map(({ guid }) => guid),
    openTab() {
      tab = newPage();
      const store = createArchicadEditorStore(path);
      const { refresh, end } = followDocument(store);
      const ids = () => store.getState().plan?.elements.map(({ guid }) => guid) ?? null;
      const isCurrent = () => store.getState().live?.state === 'live' && !isPlanStale(store.getState());
      return { shown: () => (isCurrent() ? ids() : null), refresh, end };
    },
  };
  const answers = {
    watch: () => live.watchArchicadProject(path, tab),
    unwatch: () => live.unwatchArchicadProject(path, tab),
  };
  worlds.set(path, { ...world, answers });
  return world;
}

async function openRevitModel(): Promise<World> {
  const { home, path, revit, facts, bridge, journals, pages, opener } = await openRevit();
  const plans = createRevitPlans(facts, { bridge, pages, opener });
  const models = createRevitModels(facts, { bridge, opener, plans });
  const live = createRevitLive(facts, { bridge, journals, pages, plans, models });
  onTestEnd(live.stopAllRevitLiveLinks);
  let tab = newPage();
  const prepare = (options: PrepareOptions) => plans.prepareRevitPlan(path, () => {}, options);
  const world = {
    path,
    program: revit,
    agentState: agentState(home, 'revit-state.json'),
    planFile: (await prepare({})).path,
    reading: 'snapshot/plan',
    readsWhole: 'views',
    prepare,
    cancel: () => plans.cancelRevitPrepare(path),
    draw: () => void revit.act('draw'),
    inProgram: () =>
      [...revit.document.elements.values()]
        .filter(({ shape }) => shape.kind === 'wall')
        .map(({ id }) => String(id)),
    openTab() {
      tab = newPage();
      const store = createRevitDocStore(path);
      const { refresh, end } = followRevit(store, { syncLevels: async () => {} }, () => null);
      const ids = () =>
        store.getState().plan?.elements.flatMap(({ type, guid }) => (type === 'Wall' ? guid : [])) ?? null;
      const isCurrent = () => store.getState().live?.state === 'live' && !isPlanStale(store.getState());
      return { shown: () => (isCurrent() ? ids() : null), refresh, end };
    },
  };
  const answers = {
    watch: () => live.watchRevitDocument(path, tab),
    unwatch: () => live.unwatchRevitDocument(path, tab),
  };
  worlds.set(path, { ...world, answers });
  return world;
}

async function openRhinoDocument(): Promise<World> {
  const { home, path, rhino, facts, bridge, journals, models } = await openRhino({}, { elements: 20 });
  const live = createRhinoLive(facts, { bridge, journals, models, pages: createDocumentPages() });
  onTestEnd(live.stopAllRhinoLiveLinks);
  let tab = newPage();
  let job = new AbortController();
  const world = {
    path,
    program: rhino,
    agentState: agentState(home, 'rhino-state.json'),
    planFile: null,
    reading: 'objects',
    readsWhole: 'objects',
    prepare({ force = false }: PrepareOptions) {
      job = new AbortController();
      return models.prepareRhino3D(path, () => {}, job.signal, force);
    },
    cancel: () => job.abort(),
    draw: () => void rhino.act('draw'),
    inProgram: () => [...rhino.document.state.objects.keys()],
    openTab() {
      tab = newPage();
      const store = createRhinoDocStore(path);
      const { load, reload, end } = followRhino(store, new SnapFinder(async () => []), () => {});
      const isReady = () => store.getState().tier === 'live' && load.getState().state.phase === 'ready';
      const shown = () => (isReady() ? [...store.getState().objects.keys()] : null);
      return { shown, refresh: reload, end };
    },
  };
  const answers = {
    watch: () => live.watchRhinoDocument(path, tab),
    unwatch: () => live.unwatchRhinoDocument(path, tab),
    read: () => models.readRhinoPackageToView(path, () => {}),
    patch3d: () => models.patchRhino3D(path, tab),
  };
  worlds.set(path, { ...world, answers });
  return world;
}

/** Number of cases that run at the same time. With more of them, they would only wait for each other. */
const AT_ONCE = 16;

/**
 * The ways in which reading a document can end. Each function prepares one, and the read begins right after
 * it.
 */
const ENDS: Readonly<Record<string, (world: World) => void | Promise<void>>> = {
  done: () => {},
  busy: ({ program }) => void program.act('busy', { seconds: 1.5 }),
  error: ({ program, reading }) => void program.act('fail', { command: reading, code: 500, times: 2 }),
  cancelled: ({ cancel }) => void setTimeout(cancel, 30),
  damaged: ({ planFile }) => planFile !== null && writeFileSync(planFile, '{"version":1,"elem'),
  agent: async ({ agentState: file, path }) => {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, JSON.stringify({ busy: true, document_path: path, project: path }));
    setTimeout(() => rmSync(file, { force: true }), 2500);
  },
} as Record<string, (world: World) => void | Promise<void>>;

/** Events in the program while the document is being read. */
const EVENTS: Readonly<Record<string, (world: World) => void>> = {
  'a change': ({ draw }) => draw(),
  'a change without an event': ({ program, draw }) => {
    program.act('lose-events');
    draw();
  },
  'a restart': ({ program }) => void program.act('restart'),
  'another opening': ({ program, path }) => {
    program.act('close');
    void program.act('open', { path });
  },
};

/**
 * Whether the view shows the same elements as the program within the time limit, and still does so shortly
 * afterwards.
 */
async function agrees({ inProgram }: World, tab: Tab, timeout: number): Promise<boolean> {
  const isSame = () => {
    const shown = tab.shown();
    return shown !== null && [...new Set(shown)].sort().join() === [...inProgram()].sort().join();
  };
  for (const until = Date.now() + timeout; Date.now() < until; await pause(100)) {
    if (isSame() && (await pause(300, true)) && isSame()) return true;
  }
  return false;
}

interface Case {
  readonly end: string;
  readonly event: string;
  /** Whether the tab is closed and opened again. Otherwise the view is refreshed. */
  readonly isReopened: boolean;
}

async function tryCase(open: () => Promise<World>, { end, event, isReopened }: Case): Promise<string> {
  const world = await open();
  const readings = () => world.program.requests.filter(({ command }) => command === world.readsWhole).length;
  let tab = world.openTab();
  try {
    if (!(await agrees(world, tab, 30_000))) return 'never agreed';
    const before = readings();
    // The new element has to be on screen before a restart of the program discards it.
    world.draw();
    if (!(await agrees(world, tab, 30_000))) return 'did not follow';
    if (readings() > before) return 'was read again for an edit';
    if (isReopened) tab.end();
    await ENDS[end]?.(world);
    if (isReopened) tab = world.openTab();
    else tab.refresh();
    await pause(20);
    EVENTS[event]?.(world);
    return (await agrees(world, tab, 45_000)) ? 'agrees' : 'is wrong';
  } finally {
    tab.end();
  }
}

async function tryAll(open: () => Promise<World>, cases: Case[]): Promise<void> {
  const wrong: string[] = [];
  const tryInTurn = async () => {
    for (let next = cases.pop(); next; next = cases.pop()) {
      const outcome = await tryCase(open, next);
      if (outcome !== 'agrees') wrong.push(`${JSON.stringify(next)} ${outcome}`);
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, tryInTurn));
  expect(wrong).toEqual([]);
}

// The cases have time limits, and Wine is too slow for so many at once.
test.skipIf(isUnderWine).each([
  ['Archicad', openArchicad],
  ['Revit', openRevitModel],
  ['Rhino', openRhinoDocument],
])(
  'the view matches %s in the end, however a read ends and whatever happens in between',
  (_name, open) =>
    tryAll(
      open,
      Object.keys(ENDS).flatMap((end) =>
        Object.keys(EVENTS).flatMap((event) =>
          [false, true].map((isReopened) => ({ end, event, isReopened })),
        ),
      ),
    ),
  180_000,
);

test.skipIf(isUnderWine).each([null, 'revision 17'])(
  'if Revit reports the revision "%s", only changes without an event go unnoticed',
  async (revision) => {
    vi.spyOn(RevitDocument.prototype, 'revision', 'get').mockReturnValue(revision as string);
    const events = ['a change', 'a restart', 'another opening'];
    await tryAll(
      openRevitModel,
      ['done', 'busy'].flatMap((end) => events.map((event) => ({ end, event, isReopened: false }))),
    );
  },
);

test.skipIf(isUnderWine)('a document is read only once if Rhino responds late while it opens', async () => {
  const late = [0, 1, 2, 3, 4, 5].map((after) => ({ command: 'status', after, ms: 2500 }));
  const cases = [...late, { command: 'events/subscribe', after: 0, ms: 5500 }];
  const reads = cases.map(async (delay) => {
    const world = await openRhinoDocument();
    world.program.act('delay', { ...delay, times: 1 });
    const tab = world.openTab();
    world.draw();
    await pause(delay.ms + 1000);
    const isCurrent = await agrees(world, tab, 30_000);
    tab.end();
    const calls = page.calls.filter(({ args }) => args[0] === world.path).map(({ method }) => method);
    return { isCurrent, reads: calls.filter((method) => ['rhino.read', 'models.prepare'].includes(method)) };
  });
  const once = { isCurrent: true, reads: ['rhino.read', 'models.prepare'] };
  expect(await Promise.all(reads)).toEqual(cases.map(() => once));
});
