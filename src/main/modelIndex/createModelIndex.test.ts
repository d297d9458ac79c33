import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { ModelIndexStatus } from '../../shared/records/models';
import { ScriptedShell } from '../../shell/scripted/ScriptedShell';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { ArchicadBridgeError } from '../archicad/bridge';
import { isArchicadAway } from '../archicad/inOpenProject';
import { BridgeError, isProgramOccupied } from '../cad/requests/bridgeRequest';
import { createModelIndex, type ModelIndexNeeds } from './createModelIndex';
import type { ModelIndex } from './modelIndex';
import type { IndexAdapter, IndexSession } from './session';
import { MemoryModel, memoryAdapter } from './testing/MemoryModel';
import { storeInProcess } from './testing/storeInProcess';

let home: string;
let root: string;
let house: MemoryModel;
let index: ModelIndex;
const opened: ModelIndex[] = [];

beforeEach(() => {
  home = temporaryFolder();
  root = join(home, 'Project');
  mkdirSync(root);
  house = modelAt('House.3dm');
  index = start();
});
afterEach(async () => {
  vi.useRealTimers();
  for (const started of opened.splice(0)) await started.stop();
});

function modelAt(name: string, app: 'rhino' | 'revit' = 'rhino'): MemoryModel {
  const file = join(root, name);
  writeFileSync(file, name);
  return new MemoryModel([{ id: 'A' }, { id: 'B' }, { id: 'C' }], { app, file });
}

/** Creates an index as the app does when it starts. */
function start(changes: Partial<ModelIndexNeeds> = {}): ModelIndex {
  const shell = new ScriptedShell();
  const started = createModelIndex({
    platform: 'linux',
    home,
    hasPlugin: async () => false,
    windows: { mainWindows: () => [shell.windows.createMain()] },
    projectRoots: { get: () => [root] },
    adapters: [memoryAdapter([house], 'rhino', '3dm')],
    store: storeInProcess(),
    ...changes,
  });
  opened.push(started);
  return started;
}

async function restart(changes?: Partial<ModelIndexNeeds>): Promise<void> {
  await index.stop();
  index = start(changes);
}

const statusOf = async (name = 'House.3dm') =>
  (await index.status('p')).models.find((model) => model.name === name);
const untilReady = (name?: string) =>
  vi.waitFor(async () => expect(await statusOf(name)).toMatchObject({ state: 'ready' }));
const countWalls = async () => {
  const sql = "SELECT count(*) FROM entities WHERE kind = 'element'";
  return (await index.query((await statusOf())?.file ?? '', { sql })).rows[0]?.[0];
};
const logged = () => {
  const folder = join(home, 'Dolva', 'projects', 'p', 'logs');
  return readdirSync(folder)
    .map((name) => readFileSync(join(folder, name), 'utf8'))
    .join('');
};
const manifestPath = () => join(home, 'Dolva', 'projects', 'p', 'project.json');

test('a project is indexed after the user agrees, and its chat waits for the index', async () => {
  expect(await index.offer('p', [root])).toEqual({ indexing: false, declined: true, models: 0 });
  expect((await index.addProjectModels('p')).models).toEqual([]);
  expect(await index.projectIndexingOff('p')).toBe(true);

  expect(await index.index('p', [root])).toMatchObject({ blocking: true, models: [{ name: 'House.3dm' }] });
  await untilReady();
  expect(await index.status('p')).toMatchObject({ blocking: false });
  expect(await countWalls()).toBe(3);
  expect(await index.offer('p', [root])).toEqual({ indexing: true, declined: false, models: 1 });
  // The log is written with a short delay.
  const line = `${house.file}: caught up to s1.0 (0 changed, 0 deleted)`;
  await vi.waitFor(() => expect(logged()).toContain(line));

  await index.decline('p');
  expect(await index.status('p')).toMatchObject({ models: [] });
  expect((await index.addProjectModels('p')).models).toEqual([]);
  expect(await index.offer('p', [root])).toEqual({ indexing: false, declined: true, models: 1 });
});

describe('an index that is ready', () => {
  beforeEach(async () => {
    await index.index('p', [root]);
    await untilReady();
  });

  test('follows its model, and reports whether it is current', async () => {
    house.add({ id: 'D' });
    index.noteModelChanged(house.file, 'rhino');
    await vi.waitFor(async () => expect(await countWalls()).toBe(4));
    house.delete('A', 'B');
    expect(await index.ensureFresh('p', house.file)).toEqual({
      model: house.file,
      revision: 's1.2',
      fresh: true,
      live: true,
      pending: [],
    });
    expect(await countWalls()).toBe(2);
  });

  test('responds in time even if its model is slow', async () => {
    const adapter = memoryAdapter([house], 'rhino', '3dm');
    await restart({ adapters: [{ ...adapter, connect: () => new Promise(() => {}) }] });
    await index.addProjectModels('p');
    // The model may be open and changed, which can't be found out in time.
    expect(await index.ensureFresh('p', house.file, 50)).toMatchObject({ live: false, fresh: false });
  });

  test('is updated less and less often if its model can’t be read any more', async () => {
    await index.stop();
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
    const adapter = memoryAdapter([house], 'rhino', '3dm');
    const changes = vi.fn(async () => {
      throw new Error('The file is cut off.');
    });
    house.add({ id: 'D' });
    const session = { ...house.session(), changes };
    index = start({ adapters: [{ ...adapter, connect: async () => ({ ok: true, session }) }] });
    await index.addProjectModels('p');
    for (let second = 0; second < 4 * 3600; second += 8) {
      vi.advanceTimersByTime(8000);
      for (let turn = 0; turn < 10; turn += 1) await new Promise(setImmediate);
    }
    expect(changes.mock.calls.length).toBeLessThan(20);
    // On a busy machine, attempts take longer than the turns above, so there were fewer.
    await vi.waitFor(() => {
      vi.advanceTimersByTime(3_600_000);
      expect(changes.mock.calls.length).toBeGreaterThan(5);
    });
  });

  test('is not reported as current while its program is busy', async () => {
    const adapter = memoryAdapter([house], 'rhino', '3dm');
    const busy = { ok: false, error: 'Rhino is busy.', waiting: true, isBusy: true } as const;
    await restart({ adapters: [{ ...adapter, connect: async () => busy }] });
    await index.addProjectModels('p');
    expect(await index.ensureFresh('p', house.file)).toMatchObject({ fresh: false });
    expect(await statusOf()).toMatchObject({ state: 'ready', error: null });
  });

  test('is current after its program closed a saved model, but not if changes were lost', async () => {
    house.save();
    writeFileSync(house.file, 'saved');
    expect(await index.ensureFresh('p', house.file)).toMatchObject({ fresh: true, live: true });
    house.isOpen = false;
    index.noteModelChanged(house.file, 'rhino');
    expect(await index.ensureFresh('p', house.file)).toMatchObject({ fresh: false, live: false });
  });

  test('is ready right after a restart, and catches up with changes made meanwhile', async () => {
    await restart();
    expect((await index.addProjectModels('p')).models).toMatchObject([{ state: 'ready', revision: 's1.0' }]);

    house.delete('A');
    writeFileSync(house.file, 'changed while Dolva was closed');
    await restart();
    expect((await index.addProjectModels('p')).models).toMatchObject([{ state: 'queued', usable: true }]);
    await untilReady();
    expect(await countWalls()).toBe(2);
  });

  test.each([
    ['at the start', async () => index.addProjectModels('p')],
    ['at a query', async () => countWalls().catch(() => {})],
    ['at a change of its model', async () => house.delete('A')],
  ])('is rebuilt when damage is found: %s', async (_name, use) => {
    const file = (await statusOf())?.file ?? '';
    await index.stop();
    writeFileSync(file, Buffer.alloc(100_000, 'x'));
    index = start();
    await use();
    await index.addProjectModels('p');
    await index.ensureFresh('p', house.file);
    await vi.waitFor(async () => expect(await countWalls()).toBeGreaterThan(1));
    const line = 'index unreadable, rebuilding (The index of this model was damaged.';
    await vi.waitFor(() => expect(logged()).toContain(line));
  });

  test('is kept while the drive of its model is disconnected', async () => {
    const file = (await statusOf())?.file ?? '';
    renameSync(root, `${root} away`);
    await restart();
    expect((await index.index('p', [root])).models).toEqual([]);
    expect(existsSync(file)).toBe(true);
    renameSync(`${root} away`, root);
    await restart();
    expect((await index.addProjectModels('p')).models).toMatchObject([{ state: 'ready' }]);

    rmSync(house.file);
    await restart();
    expect((await index.addProjectModels('p')).models).toEqual([]);
    expect(existsSync(file)).toBe(false);
  });

  test('is the only file that an edited manifest can delete', async () => {
    await index.stop();
    const mine = join(home, 'thesis.sqlite');
    writeFileSync(mine, '');
    const manifest = JSON.parse(readFileSync(manifestPath(), 'utf8'));
    manifest.models[0].file = '../../../thesis.sqlite';
    manifest.models.push({ path: join(root, 'gone.3dm'), file: mine }, 'nonsense');
    writeFileSync(manifestPath(), JSON.stringify(manifest));
    index = start();
    await index.index('p', [root]);
    await index.rebuild('p', house.file);
    await untilReady();
    expect(existsSync(mine)).toBe(true);
  });
});

test('a model that is not open is tried again, unless the user skipped it', async () => {
  house.isOpen = false;
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await index.index('p', [root]);
  const state = (expected: string) =>
    vi.waitFor(async () => {
      await new Promise(setImmediate);
      expect(await statusOf()).toMatchObject({ state: expected });
    });
  await state('waiting');
  expect(await index.status('p')).toMatchObject({
    blocking: true,
    models: [{ error: 'The model is not open.', stage: null }],
  });
  expect(await index.skip('p', house.file)).toMatchObject({
    blocking: false,
    models: [{ state: 'waiting' }],
  });
  await index.retry('p', house.file);
  await state('waiting');
  house.isOpen = true;
  vi.advanceTimersByTime(15_000);
  await state('ready');
});

test('a model that can’t be read is tried less and less often, and at once when it is saved again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let tries = 0;
  const adapter: IndexAdapter = {
    ...memoryAdapter([house], 'rhino', '3dm'),
    connect: async () => {
      tries += 1;
      return { ok: false, error: 'The file is cut off.', waiting: false };
    },
  };
  await restart({ adapters: [adapter] });
  await index.index('p', [root]);
  const settled = async () => {
    for (let turn = 0; turn < 50; turn += 1) await new Promise(setImmediate);
  };
  await vi.waitFor(() => expect(tries).toBe(1));
  for (let second = 0; second < 4 * 3600; second += 15) {
    await settled();
    vi.advanceTimersByTime(15_000);
  }
  // After 15 s, 30 s, 1 min … up to an hour.
  expect(tries).toBeGreaterThan(8);
  expect(tries).toBeLessThan(14);
  const before = tries;
  writeFileSync(house.file, 'all of it');
  await vi.waitFor(async () => {
    vi.advanceTimersByTime(1000);
    await settled();
    expect(tries).toBe(before + 1);
  });
});

test.each([
  [new ArchicadBridgeError('user_input', 'GetStories', 'The user is drawing'), isArchicadAway],
  [new BridgeError('busy', 409, 'Revit is showing a dialog'), isProgramOccupied],
])('a model is read as soon as the user is done in its program: %s', async (error, isOccupied) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  const session = house.session();
  let isBusy = true;
  const unlessBusy =
    <Args extends readonly unknown[], Result>(read: (...args: Args) => Promise<Result>) =>
    async (...args: Args) => {
      if (isBusy) throw error;
      return read(...args);
    };
  const { page, changes } = session;
  const occupied = { ...session, page: unlessBusy(page), changes: unlessBusy(changes) };
  const connect = async () => ({ ok: true as const, session: occupied });
  await restart({ adapters: [{ ...memoryAdapter([house], 'rhino', '3dm'), connect, isOccupied }] });
  const wait = async (seconds: number) => {
    for (let second = 0; second < seconds; second += 1) {
      vi.advanceTimersByTime(1000);
      for (let turn = 0; turn < 5; turn += 1) await new Promise(setImmediate);
    }
  };
  await index.index('p', [root]);
  await wait(600);
  isBusy = false;
  await wait(20);
  await untilReady();

  isBusy = true;
  house.add({ id: 'D' });
  await wait(600);
  isBusy = false;
  await wait(20);
  await vi.waitFor(async () => expect(await countWalls()).toBe(4));
});

test('a running build says what is missing, and can be restarted', async () => {
  const adapter = memoryAdapter([house], 'rhino', '3dm');
  let goOn = () => {};
  const held = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  const session = house.session();
  const page: IndexSession['page'] = async (domain, cursor) => {
    if (cursor === '2') await held;
    return session.page(domain, cursor);
  };
  const connect = vi.fn(async () => ({ ok: true as const, session: { ...session, page } }));
  await restart({ adapters: [{ ...adapter, connect }] });
  await index.index('p', [root]);
  await vi.waitFor(async () => expect(await statusOf()).toMatchObject({ state: 'building', done: 4 }));
  expect(await index.ensureFresh('p', house.file)).toMatchObject({
    fresh: false,
    incomplete:
      'The index is still being built: counts and sums are too low. Only 4 of 6 entities have been read.',
  });
  expect((await index.rebuild('p', house.file)).models).toMatchObject([{ state: 'queued' }]);
  goOn();
  await untilReady();
  expect(connect).toHaveBeenCalledTimes(2);
  expect(await countWalls()).toBe(3);
});

test('models that were opened only for the index are closed before the app quits', async () => {
  const adapter = memoryAdapter([house], 'rhino', '3dm');
  const close = vi.fn(async () => {});
  const session = { ...house.session(), background: true, close, busy: async () => true };
  await restart({ adapters: [{ ...adapter, connect: async () => ({ ok: true, session }) }] });
  expect(index.letGo()).toBe(null);
  await index.index('p', [root]);
  await vi.waitFor(() => expect(logged()).toContain('opened in the background in Rhino for indexing'));
  await index.letGo();
  expect(close).toHaveBeenCalledTimes(1);
  expect(index.letGo()).toBe(null);
});

test('models wait for a missing plugin, and the chat waits only if it can be installed', async () => {
  const tower = modelAt('Tower.rvt', 'revit');
  tower.isOpen = false;
  const adapters = [memoryAdapter([tower], 'revit', 'rvt')];
  await restart({ adapters });
  const held = (plugin: object, error: string, blocking: boolean): Partial<ModelIndexStatus> =>
    expect.objectContaining({
      blocking,
      plugins: [{ plugin: 'revit', files: [tower.file], ...plugin }],
      models: [expect.objectContaining({ state: 'plugin', error })],
    });
  expect(await index.index('p', [root])).toEqual(
    held({ installable: false }, 'Revit models are indexed on Windows only.', false),
  );
  // The Revit plugin can't be installed on this platform, so only a simulated Revit can have the model open.
  tower.isOpen = true;
  await index.retry('p', tower.file);
  await untilReady('Tower.rvt');
  tower.isOpen = false;

  await restart({ adapters, platform: 'win32' });
  rmSync(manifestPath());
  const advice = 'Needs the Revit plugin: install it in Settings → Plugins (or from the indexing screen).';
  expect(await index.index('p', [root])).toEqual(held({ installable: true }, advice, true));
  expect(await index.offer('p', [root])).toEqual({ indexing: false, declined: false, models: 1 });
});

// Windows refuses to delete a file that is in use.
test.skipIf(process.platform === 'win32')(
  'a deleted index is rebuilt, and is not reported as fresh meanwhile',
  async () => {
    await index.index('p', [root]);
    await untilReady();
    const { file = '' } = (await statusOf()) ?? {};
    rmSync(file);
    expect(await index.ensureFresh('p', house.file)).toMatchObject({ fresh: false });
    await untilReady();
    expect(existsSync(file)).toBe(true);
    expect(await countWalls()).toBe(3);
    expect(await index.ensureFresh('p', house.file)).toMatchObject({ fresh: true });
  },
);

test('new and deleted models are noticed', async () => {
  await index.index('p', [root]);
  await untilReady();
  const barn = modelAt('Barn.3dm');
  for (const folder of ['Backup', '.hidden', 'new']) mkdirSync(join(root, folder));
  for (const folder of ['Backup', '.hidden', 'new']) writeFileSync(join(root, folder, 'Shed.3dm'), '');
  house.isOpen = false;
  rmSync(house.file);
  expect(await index.ensureFresh('p', house.file)).toMatchObject({ fresh: false, isGone: true });
  await vi.waitFor(async () => {
    const { models } = await index.status('p');
    expect(models.map(({ path }) => path).sort()).toEqual([barn.file, join(root, 'new', 'Shed.3dm')]);
    expect(readFileSync(manifestPath(), 'utf8')).not.toContain('House.3dm');
  });
});
