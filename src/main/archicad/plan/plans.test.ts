import { mkdtemp, readFile, rename, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PlanElement } from '../../../shared/cad/plan';
import {
  type ArchicadSimulator,
  startArchicadSimulator,
} from '../../../simulators/archicad/startArchicadSimulator';
import { AgentWork } from '../../cad/AgentWork';
import { type ArchicadInstance, createArchicadInstances } from '../instances';
import type { ArchicadJournal, JournalStatus } from '../journal/ArchicadJournal';
import type { ArchicadJournals } from '../journal/journals';
import type { ArchicadOpener } from '../opening/opener';
import { testFacts } from '../testing/facts';
import { type ArchicadPlans, createArchicadPlans } from './plans';

vi.mock('node:fs/promises', async (original) => {
  const real = await original<typeof import('node:fs/promises')>();
  return { ...real, rename: vi.fn(real.rename) };
});

let home: string;
let path: string;
let archicad: ArchicadSimulator;
let plans: ArchicadPlans;
/** State of the simulated parts that the plans depend on. */
let simulated: { isOpen: boolean; revision: string };

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'plans-'));
  path = join(home, 'House.pln');
  archicad = await startArchicadSimulator({ port: 0, project: path });
  simulated = { isOpen: true, revision: 'offline.0.00000000' };
  plans = createArchicadPlans(testFacts({ home }), neighbours());
});

afterEach(async () => {
  await archicad.stop();
  await rm(home, { recursive: true, maxRetries: 10 });
});

function neighbours() {
  const instance = { port: archicad.port, projectName: 'House' } as ArchicadInstance;
  const opener: Partial<ArchicadOpener> = {
    ensureArchicadDocument: async () =>
      simulated.isOpen
        ? { ok: true, instance, opened: 'held' }
        : { ok: false, result: { status: 'failed', app: 'archicad', message: 'No Archicad.', path } },
  };
  const isFollowed = () => !simulated.revision.startsWith('offline');
  const journal: Partial<ArchicadJournal> = {
    revision: () => ({ revision: simulated.revision, counter: null, session: null, serial: null }),
    status: () => ({ state: isFollowed() ? 'live' : 'offline', tracking: isFollowed() }) as JournalStatus,
    reconnect: async () => {},
    freshen: async () => {},
    check: async () => null,
  };
  const journals: Partial<ArchicadJournals> = {
    runningJournal: () => journal as ArchicadJournal,
    startedJournal: async () => journal as ArchicadJournal,
  };
  return {
    instances: createArchicadInstances(testFacts({ home }), [archicad.port]),
    opener: opener as ArchicadOpener,
    journals: journals as ArchicadJournals,
  };
}

const prepare = (force = false, progress: (message: string) => void = () => {}) =>
  plans.prepareArchicadPlan(path, progress, { force });

const guidOf = (id: string): string =>
  [...archicad.house.elements.values()].find((element) => element.id === id)?.guid ?? `no ${id}`;

const commands = () => archicad.requests.map(({ command }) => command);

async function patch(changed: readonly string[], deleted: readonly string[] = []) {
  const reach = { from: 's.1.a', to: simulated.revision };
  const result = await plans.readPlanPatch(path, changed, deleted, reach);
  if (!result) throw new Error('there is no plan');
  return { ...result, ids: result.elements.map(({ id }) => id).sort() };
}

const planned = async (id: string) =>
  (await plans.readCachedPlan(path))?.elements.find((element) => element.id === id);

test('reads the plan of a project, and reuses it until it is old or a new one is requested', async () => {
  const [first, joined] = await Promise.all([prepare(), prepare(true)]);
  expect(first).toMatchObject({ status: 'ready', source: 'converted', app: 'archicad' });
  expect(joined).toBe(first);
  const plan = JSON.parse(await readFile(first.path, 'utf8'));
  expect(plan).toMatchObject({
    version: 1,
    projectName: 'House',
    penTable: 'Model View',
    stories: [{ index: 0, viewScale: 100 }, { index: 1 }, { index: 2 }],
    undrawnTypes: {},
  });
  expect(plan.elements).toHaveLength(archicad.house.elementsIn(archicad.house.window.database).length);

  const asked = commands().length;
  expect(await prepare()).toMatchObject({ status: 'ready', source: 'cache' });
  expect(commands()).toHaveLength(asked);
  expect(await prepare(true)).toMatchObject({ source: 'converted' });
});

test('the agent gets the current plan, even while it is working in the project', async () => {
  const readAsAgent = async () => (await plans.prepareArchicadPlan(path, () => {}, { ofAgent: true })).source;
  await prepare();
  // The project isn't being followed, so it is unknown whether it has changed.
  expect(await readAsAgent()).toBe('converted');
  simulated.revision = 's.1.a';
  vi.spyOn(AgentWork.prototype, 'isBusy').mockResolvedValue(true);
  expect([await readAsAgent(), await readAsAgent()]).toEqual(['converted', 'cache']);
  simulated.revision = 's.2.b';
  await patch([guidOf('AW-01')]);
  expect(await readAsAgent()).toBe('cache');
  simulated.revision = 's.3.c';
  expect(await readAsAgent()).toBe('converted');
});

test('activates the floor plan for the read, and restores the window after a failure', async () => {
  archicad.act('window', { type: '3DModel' });
  archicad.act('fail', { command: 'GetDetailsOfElements', code: 1, message: 'Out of memory' });
  expect(await prepare()).toMatchObject({
    status: 'failed',
    message: 'Could not read the floor plan from Archicad: GetDetailsOfElements: Out of memory',
  });
  expect(archicad.house.window.type).toBe('3DModel');
  expect(await prepare()).toMatchObject({ status: 'ready' });
  expect((await planned('AW-01'))?.cut).toBeDefined();
});

test.each([
  ['Measuring elements…', 'a dialog', 'A dialog (“Save”) was opened in Archicad'],
  ['Reading attributes…', 'a dialog', 'A dialog (“Save”) was opened in Archicad'],
  ['Listing elements…', 'another project', '; reading it again failed: The project is not open in Archicad.'],
])('keeps the last plan if, during "%s", the user opens %s', async (moment, what, warning) => {
  const { path: file } = await prepare();
  const before = await readFile(file, 'utf8');
  const result = await prepare(true, (message) => {
    if (message !== moment) return;
    if (what === 'a dialog') archicad.act('dialog', { title: 'Save' });
    else archicad.house.path = join(home, 'Barn.pln');
  });
  expect(result).toMatchObject({ status: 'ready', source: 'cache', readAt: expect.any(String) });
  expect(result.warning).toContain('Showing the last plan read from Archicad');
  expect(result.warning).toContain(warning);
  expect(await readFile(file, 'utf8')).toBe(before);
});

test('a cancelled read stores nothing, and the next one starts again', async () => {
  let next: ReturnType<typeof prepare> | undefined;
  const cancelled = await prepare(false, (message) => {
    if (message !== 'Listing elements…') return;
    plans.cancelArchicadPlan(path);
    next = prepare();
  });
  expect(cancelled).toMatchObject({ status: 'failed', message: 'Cancelled.' });
  expect(await plans.readCachedPlan(path)).toBeNull();
  expect(await next).toMatchObject({ source: 'converted' });
});

test('returns the last plan if Archicad isn’t available', async () => {
  simulated.isOpen = false;
  expect(await prepare()).toMatchObject({ status: 'failed', message: 'No Archicad.' });
  simulated.isOpen = true;
  await prepare();
  simulated.isOpen = false;
  expect(await prepare(true)).toMatchObject({
    status: 'ready',
    warning: 'Showing the last plan read from Archicad. No Archicad.',
  });
});

test('a patch includes all elements that look different because of a change', async () => {
  expect(await plans.readPlanPatch(path, [], [], { from: null, to: null })).toBeNull();
  await prepare();
  archicad.act('change', { ids: ['D-01'], details: { width: 1.3 } });
  const door = await patch([guidOf('D-01')]);
  expect(door.ids).toContain('AW-01');
  expect(door.pendingPolygons).toEqual([]);
  expect((await planned('D-01'))?.opening?.width).toBe(1.3);

  archicad.act('delete', { ids: ['D-01'] });
  const deleted = await patch([], [door.elements.find(({ id }) => id === 'D-01')?.guid ?? '']);
  expect(deleted.ids).toContain('AW-01');
  expect(await planned('D-01')).toBeUndefined();
});

test('a patch for a moved wall includes the walls that it met before and meets now', async () => {
  simulated.revision = 's.1.a';
  await prepare();
  archicad.act('move', { ids: ['AW-02'], by: [1, 0] });
  simulated.revision = 's.2.b';
  const { elements, pendingPolygons, isFromNewerPlan } = await patch([guidOf('AW-02')]);
  const walls = elements.filter(({ type }) => type === 'Wall').map(({ id }) => id);
  expect(walls.sort()).toEqual(['AW-01', 'AW-02', 'AW-03']);
  expect(pendingPolygons).toEqual([]);
  expect(isFromNewerPlan).toBe(false);

  // A plan that was read after the move doesn't show which walls it met before.
  archicad.act('move', { ids: ['AW-02'], by: [-1, 0] });
  await prepare(true);
  expect(await patch([guidOf('AW-02')])).toMatchObject({ isFromNewerPlan: true });
});

test('elements keep their cuts while another window is active, and are read again later', async () => {
  await prepare();
  const cut = (await planned('AW-01'))?.cut;
  archicad.act('window', { type: '3DModel' });
  archicad.act('move', { ids: ['AW-02'], by: [1, 0] });
  const { pendingPolygons } = await patch([guidOf('AW-02')]);
  expect(pendingPolygons).toEqual(expect.arrayContaining([guidOf('AW-01'), guidOf('AW-02')]));
  expect((await planned('AW-01'))?.cut).toEqual(cut);
  expect((await planned('AW-02'))?.cut).toBeUndefined();
});

test('shows a change even if the disk is full, and the next change builds on it', async () => {
  const { path: file } = await prepare();
  const kept = await readFile(file, 'utf8');
  const full = Object.assign(new Error('ENOSPC'), { code: 'ENOSPC' });
  vi.mocked(rename).mockRejectedValueOnce(full).mockRejectedValueOnce(full);
  archicad.act('change', { ids: ['D-01'], details: { width: 1.3 } });
  expect(await patch([guidOf('D-01')])).toMatchObject({
    isKept: false,
    ids: expect.arrayContaining(['D-01']),
  });
  expect(await readFile(file, 'utf8')).toBe(kept);
  // The plan on the disk lacks the change, even though it is recent.
  expect(await prepare()).toMatchObject({
    source: 'cache',
    warning: expect.stringMatching(/the disk is full/),
  });
  archicad.act('change', { ids: ['D-02'], details: { width: 1.2 } });
  expect(await patch([guidOf('D-02')])).toMatchObject({ isKept: true });
  const plan = JSON.parse(await readFile(file, 'utf8'));
  const widths = plan.elements.flatMap(({ id, opening }: PlanElement) =>
    id === 'D-01' || id === 'D-02' ? [opening?.width] : [],
  );
  expect(widths).toEqual([1.3, 1.2]);
});

test('only elements on the floor plan are added to the plan', async () => {
  await prepare();
  const worksheet = archicad.house.databases.find(({ type }) => type === 'Worksheet')?.guid ?? '';
  const line = archicad.house.elements.get(guidOf('LI-01'));
  if (!line) throw new Error('the house has no line');
  const draw = (guid: string, database: string) =>
    archicad.house.change(() => archicad.house.put({ ...line, guid, id: guid, database }));

  draw('ELSEWHERE', worksheet);
  expect(await patch(['ELSEWHERE', 'GONE'])).toMatchObject({ elsewhere: ['ELSEWHERE'], removed: ['GONE'] });
  draw('DRAWN', line.database);
  archicad.act('fail', { command: 'GetAllElements', code: 4010 });
  expect(await patch(['DRAWN'])).toMatchObject({ undecided: ['DRAWN'], elements: [] });
  expect(await planned('DRAWN')).toBeUndefined();

  plans.noteCreatedElements(path, ['DRAWN']);
  const asked = commands().length;
  expect(await patch(['DRAWN'])).toMatchObject({ undecided: [], ids: ['DRAWN'] });
  expect(commands().slice(asked)).not.toContain('GetAllElements');
  expect(await planned('DRAWN')).toBeDefined();
});

test('lists the zones whose category has changed', async () => {
  await prepare();
  const { attributes: shown, zones: none } = await plans.refreshPlanAttributes(path, {});
  expect(none).toEqual([]);
  const { house } = archicad;
  const [living, ...others] = house.attributes.get('ZoneCategory') ?? [];
  const color = { red: 1, green: 0, blue: 0 };
  if (living) {
    const changed = { ...living, fields: { ...living.fields, color } };
    house.attributes = new Map([...house.attributes, ['ZoneCategory', [changed, ...others]]]);
  }
  const { attributes, zones } = await plans.refreshPlanAttributes(path, shown);
  expect(attributes).toEqual({ zoneCategories: attributes.zoneCategories });
  expect(attributes.zoneCategories?.[0]).toMatchObject({ name: 'Living', color: [1, 0, 0] });
  const named = (await plans.readCachedPlan(path))?.elements.filter(({ guid }) => zones.includes(guid));
  expect(named?.map(({ zone }) => zone?.name)).toContain('Kitchen');

  // Nothing is passed on that the pages already have. The stored plan can be newer than theirs.
  const now = { ...shown, ...attributes };
  expect(await plans.refreshPlanAttributes(path, now)).toEqual({ attributes: {}, zones: [] });
  expect(await plans.refreshPlanAttributes(path, shown)).toEqual({ attributes, zones: [] });
  house.attributes = new Map([...house.attributes, ['ZoneCategory', others]]);
  expect((await plans.refreshPlanAttributes(path, now)).zones).toEqual(zones);
  // An empty list means that Archicad did not answer.
  house.attributes = new Map([...house.attributes, ['ZoneCategory', []]]);
  expect(await plans.refreshPlanAttributes(path, now)).toEqual({ attributes: {}, zones: [] });
});

test('keeps the scale of the plan and the stories of its elements when stories are edited', async () => {
  await prepare();
  const before = (await plans.readCachedPlan(path))?.stories ?? [];
  archicad.act('stories', { stories: [{ name: 'Cellar', index: -1 }, { index: 0 }] });
  const { stories } = await plans.refreshPlanStories(path, before);
  expect(stories).toMatchObject([{ name: 'Cellar', viewScale: 100 }, { name: 'Story 0' }]);
  expect((await plans.readCachedPlan(path))?.stories).toEqual(stories);
  archicad.act('stories', {
    stories: [
      { name: 'Cellar', index: -1 },
      { index: 0, level: 0.5 },
    ],
  });
  expect(await plans.refreshPlanStories(path, stories)).toMatchObject({ haveMoved: true });

  const countOf = async (story: number) =>
    (await plans.readCachedPlan(path))?.elements.filter((element) => element.story === story).length;
  const count = await countOf(0);
  expect(count).toBeGreaterThan(0);
  const { stories: now } = await plans.refreshPlanStories(path, stories);
  archicad.act('insertStory', { below: 0, name: 'Souterrain' });
  expect(await plans.refreshPlanStories(path, now)).toMatchObject({ haveMoved: true });
  expect([await countOf(0), await countOf(1)]).toEqual([0, count]);
});
