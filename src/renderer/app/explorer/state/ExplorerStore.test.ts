import { beforeEach, expect, test, vi } from 'vitest';
import { type FakeDolva, fakeDolva } from '../../../dev/fakeDolva';
import { FakeDisk } from '../fakeDisk';
import { ExplorerStore } from './ExplorerStore';
import { announceRunEnded } from './runEnded';
import { watchExplorerChanges } from './watchExplorerChanges';

const ROOT = '/work/villa';
const PLANS = `${ROOT}/plans`;

let disk: FakeDisk;
let core: FakeDolva;

beforeEach(async () => {
  disk = new FakeDisk(`${ROOT}/`, `${PLANS}/`, `${ROOT}/notes.md`, `${PLANS}/old/`, `${PLANS}/a.pdf`);
  core = fakeDolva({ explorer: disk.explorer });
  globalThis.dolva = core.api;
  const explorer = ExplorerStore.getState();
  explorer.reset();
  explorer.init(ROOT);
  explorer.expand(PLANS);
  explorer.expand(`${PLANS}/old`);
  await explorer.refreshAll();
  disk.reads.length = 0;
});

test('reloading an unchanged folder keeps all objects', async () => {
  const before = ExplorerStore.getState().dirs;
  await ExplorerStore.getState().refreshAll();
  expect(ExplorerStore.getState().dirs).toBe(before);
});

test('several requests for a folder during a read cause only one more read', async () => {
  const { loadDir } = ExplorerStore.getState();
  const first = loadDir(ROOT);
  disk.add(`${ROOT}/late.txt`);
  await Promise.all([first, loadDir(ROOT), loadDir(ROOT), loadDir(ROOT)]);
  expect(disk.reads).toEqual([ROOT, ROOT]);
  expect(ExplorerStore.getState().dirs[ROOT]?.entries.map(({ name }) => name)).toContain('late.txt');
});

test('a response from before a reset is ignored', async () => {
  const { loadDir, reset } = ExplorerStore.getState();
  const late = loadDir(ROOT);
  reset();
  await late;
  expect(ExplorerStore.getState()).toMatchObject({ rootPath: null, dirs: {} });
});

test('a deleted folder is removed with everything below it', async () => {
  const { select, loadDir } = ExplorerStore.getState();
  select(`${PLANS}/a.pdf`);
  disk.remove(PLANS);
  await loadDir(PLANS);
  expect(ExplorerStore.getState()).toMatchObject({ selected: null, expanded: {} });
  expect(Object.keys(ExplorerStore.getState().dirs)).toEqual([ROOT]);
});

test('the tree is updated after file changes, after agent runs and when the window gets the focus', async () => {
  vi.stubGlobal('window', new EventTarget());
  const stops = [watchExplorerChanges(), watchExplorerChanges()];
  const change = { root: ROOT, dirs: [PLANS, `${ROOT}/closed`], files: [], overflow: false };
  core.push('explorer.onChanged', change);
  expect(disk.reads).toEqual([PLANS]);
  core.push('explorer.onChanged', { ...change, dirs: [], rootMissing: true });
  expect(ExplorerStore.getState().rootMissing).toBe(true);

  stops[0]?.();
  stops[0]?.();
  await ExplorerStore.getState().refreshAll();
  expect(ExplorerStore.getState().rootMissing).toBe(false);
  disk.reads.length = 0;
  announceRunEnded('chat');
  expect(disk.reads).toHaveLength(3);
  await ExplorerStore.getState().refreshAll();
  disk.reads.length = 0;
  window.dispatchEvent(new Event('focus'));
  expect(disk.reads).toHaveLength(3);

  stops[1]?.();
  core.push('explorer.onChanged', { ...change, overflow: true });
  expect(disk.reads).toHaveLength(3);
});

test('collapsing a folder selects it if it contained the selection, and cancels renaming inside it', () => {
  const { select, collapse, collapseAll, beginCreate } = ExplorerStore.getState();
  select(`${PLANS}/a.pdf`);
  beginCreate({ kind: 'folder' });
  expect(ExplorerStore.getState().creating?.parent).toBe(PLANS);
  collapse(PLANS);
  expect(ExplorerStore.getState()).toMatchObject({ selected: PLANS, creating: null });
  select(`${PLANS}/old`);
  collapseAll();
  expect(ExplorerStore.getState().selected).toBe(PLANS);
});

test('a new entry is created beside the selected one, even if their folder has too many entries to list it', () => {
  const { dirs, select, beginCreate } = ExplorerStore.getState();
  const plans = { status: 'ready', entries: [], truncated: true } as const;
  ExplorerStore.setState({ dirs: { ...dirs, [PLANS]: plans } });
  select(`${PLANS}/z.pdf`);
  beginCreate({ kind: 'file' });
  expect(ExplorerStore.getState().creating?.parent).toBe(PLANS);
});
