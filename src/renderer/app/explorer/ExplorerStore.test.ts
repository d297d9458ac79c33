import { beforeEach, expect, test } from 'vitest';
import type { ExplorerEntry, ExplorerListing, FileResult } from '../../../shared/records/files';
import { type FakeDolva, fakeDolva } from '../../dev/fakeDolva';
import { ExplorerStore } from './ExplorerStore';
import { announceRunEnded } from './runEnded';
import { watchExplorerChanges } from './watchExplorerChanges';

const ROOT = '/work/villa';

/** The disk: the names in each folder, folders with a closing slash. */
let disk: Record<string, readonly string[]>;
let core: FakeDolva;
let reads: string[];

function listing(folder: string): FileResult<ExplorerListing> {
  const names = disk[folder];
  if (!names) return { ok: false, code: 'not_found', message: 'It is gone.' };
  const entries = names.map((text): ExplorerEntry => {
    const name = text.replace('/', '');
    const kind = text.endsWith('/') ? 'folder' : 'file';
    return { name, path: `${folder}/${name}`, kind, size: 0, mtimeMs: 0, ext: '' };
  });
  return { ok: true, entries, truncated: false };
}

beforeEach(async () => {
  disk = { [ROOT]: ['plans/', 'notes.md'], [`${ROOT}/plans`]: ['old/', 'a.pdf'], [`${ROOT}/plans/old`]: [] };
  reads = [];
  core = fakeDolva({
    explorer: {
      readDir: async (folder) => {
        reads.push(folder);
        return listing(folder);
      },
    },
  });
  globalThis.dolva = core.api;
  const explorer = ExplorerStore.getState();
  explorer.reset();
  explorer.init(ROOT);
  explorer.expand(`${ROOT}/plans`);
  explorer.expand(`${ROOT}/plans/old`);
  await explorer.refreshAll();
  reads = [];
});

test('a reload that finds nothing new leaves every object as it was', async () => {
  const before = ExplorerStore.getState().dirs;
  await ExplorerStore.getState().refreshAll();
  const { dirs } = ExplorerStore.getState();
  expect(Object.keys(dirs).every((folder) => dirs[folder] === before[folder])).toBe(true);
});

test('a burst of requests for one folder gives one read more, not one each', async () => {
  const { loadDir } = ExplorerStore.getState();
  const first = loadDir(ROOT);
  disk[ROOT] = ['late.txt'];
  await Promise.all([first, loadDir(ROOT), loadDir(ROOT), loadDir(ROOT)]);
  expect(reads).toEqual([ROOT, ROOT]);
  expect(ExplorerStore.getState().dirs[ROOT]?.entries.map(({ name }) => name)).toEqual(['late.txt']);
});

test('an answer from before a reset changes nothing', async () => {
  const { loadDir, reset } = ExplorerStore.getState();
  const late = loadDir(ROOT);
  reset();
  await late;
  expect(ExplorerStore.getState()).toMatchObject({ rootPath: null, dirs: {} });
});

test('a folder that vanished takes everything below it along', async () => {
  const { select, loadDir } = ExplorerStore.getState();
  select(`${ROOT}/plans/a.pdf`);
  delete disk[`${ROOT}/plans`];
  await loadDir(`${ROOT}/plans`);
  expect(ExplorerStore.getState()).toMatchObject({ selected: null, expanded: {} });
  expect(Object.keys(ExplorerStore.getState().dirs)).toEqual([ROOT]);
});

test('the tree follows the core and the ends of runs while somebody watches', async () => {
  const stops = [watchExplorerChanges(), watchExplorerChanges()];
  const change = { root: ROOT, dirs: [`${ROOT}/plans`, `${ROOT}/closed`], files: [], overflow: false };
  core.push('explorer.onChanged', change);
  expect(reads).toEqual([`${ROOT}/plans`]);
  core.push('explorer.onChanged', { ...change, dirs: [], rootMissing: true });
  expect(ExplorerStore.getState().rootMissing).toBe(true);

  stops[0]?.();
  stops[0]?.();
  await ExplorerStore.getState().refreshAll();
  expect(ExplorerStore.getState().rootMissing).toBe(false);
  reads = [];
  announceRunEnded('chat');
  expect(reads).toHaveLength(3);

  stops[1]?.();
  core.push('explorer.onChanged', { ...change, overflow: true });
  expect(reads).toHaveLength(3);
});

test('closing a folder keeps the selection in sight', () => {
  const { select, collapse, collapseAll } = ExplorerStore.getState();
  select(`${ROOT}/plans/old`);
  collapse(`${ROOT}/plans`);
  expect(ExplorerStore.getState().selected).toBe(`${ROOT}/plans`);
  select(`${ROOT}/plans/old`);
  collapseAll();
  expect(ExplorerStore.getState().selected).toBe(`${ROOT}/plans`);
});
