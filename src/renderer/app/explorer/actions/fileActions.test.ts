import { toast } from 'sonner';
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeDolva } from '../../../dev/fakeDolva';
import { spyOnToasts } from '../../../dev/spyOnToasts';
import { EditorTabsStore } from '../../tabs/EditorTabsStore';
import { FakeDisk } from '../fakeDisk';
import { ExplorerStore } from '../state/ExplorerStore';

const ROOT = '/work/villa';
const PLANS = `${ROOT}/plans`;

let disk: FakeDisk;
const explorer = () => ExplorerStore.getState();
const namesIn = (folder: string) => explorer().dirs[folder]?.entries.map(({ name }) => name);

beforeEach(async () => {
  disk = new FakeDisk(`${ROOT}/`, `${PLANS}/`, `${ROOT}/site/`, `${PLANS}/old/`, `${PLANS}/a.pdf`);
  globalThis.dolva = fakeDolva({ explorer: disk.explorer }).api;
  explorer().reset();
  explorer().init(ROOT);
  explorer().expand(PLANS);
  explorer().expand(`${PLANS}/old`);
  await explorer().refreshAll();
});

test('a new file is selected and briefly highlighted in its expanded folder', async () => {
  vi.useFakeTimers();
  explorer().beginCreate({ kind: 'file', parent: `${ROOT}/site` });
  const path = `${ROOT}/site/b.txt`;
  await explorer().createEntry({ parent: `${ROOT}/site`, name: 'b.txt', kind: 'file' });
  expect(explorer()).toMatchObject({ selected: path, creating: null, recentlyAdded: { [path]: true } });
  expect(explorer().expanded[`${ROOT}/site`]).toBe(true);
  vi.advanceTimersByTime(1500);
  expect(explorer().recentlyAdded).toEqual({});
  vi.useRealTimers();
});

test('a failure is shown, and the user can enter another name', async () => {
  const error = vi.spyOn(toast, 'error');
  const create = async () => ({ ok: false, code: 'exists', message: '"a" already exists here.' }) as const;
  globalThis.dolva = fakeDolva({ explorer: { ...disk.explorer, create } }).api;
  explorer().beginCreate({ kind: 'folder' });
  expect(await explorer().createEntry({ parent: ROOT, name: 'a', kind: 'folder' })).toMatchObject({
    ok: false,
  });
  expect(error).toHaveBeenCalledWith('"a" already exists here.');
  expect(explorer().creating).not.toBeNull();
});

test.each([
  ['renamed', `${ROOT}/sheets`, () => explorer().renameEntry(PLANS, 'sheets')],
  [
    'moved',
    `${ROOT}/site/plans`,
    () => explorer().importEntries({ sources: [PLANS], targetDir: `${ROOT}/site`, mode: 'move' }),
  ],
] as const)(
  'a folder that is %s stays expanded and keeps its tabs, even if a stale response arrives',
  async (_, to, act) => {
    const renamePrefix = vi.spyOn(EditorTabsStore.getState(), 'renamePrefix');
    await explorer().loadDir(`${ROOT}/site`);
    explorer().select(`${PLANS}/a.pdf`);
    let answer = () => {};
    disk.answersAfter = new Promise<void>((resolve) => {
      answer = resolve;
    });
    void explorer().loadDir(ROOT);
    const done = act();
    await vi.waitFor(() => expect(explorer().expanded[to]).toBe(true));
    answer();
    await done;
    expect(renamePrefix).toHaveBeenCalledWith(PLANS, to);
    expect(explorer().expanded).toMatchObject({ [to]: true, [`${to}/old`]: true });
    expect(namesIn(to)).toEqual(['old', 'a.pdf']);
    expect(namesIn(ROOT)).not.toContain('plans');
  },
);

test('a moved folder can be moved back', async () => {
  const toasts = spyOnToasts();
  await explorer().importEntries({ sources: [PLANS], targetDir: `${ROOT}/site`, mode: 'move' });
  expect(toasts.texts).toEqual(['Moved plans to site']);
  toasts.press('Undo');
  await vi.waitFor(() => expect(namesIn(ROOT)).toContain('plans'));
  expect(namesIn(`${ROOT}/site`)).toEqual([]);
  expect(toasts.texts).toEqual(['Moved plans to site']);
});

test('moving a folder to the trash closes its tabs, and the root is never moved', async () => {
  const closeByPrefix = vi.spyOn(EditorTabsStore.getState(), 'closeByPrefix');
  expect(await explorer().trashEntries([ROOT])).toEqual({ trashed: [] });
  expect(await explorer().trashEntries([ROOT, PLANS])).toEqual({ trashed: [PLANS] });
  expect(closeByPrefix.mock.calls).toEqual([[PLANS]]);
  expect(Object.keys(explorer().dirs)).toEqual([ROOT]);
});

test('copying says what it does until it is done', async () => {
  vi.useFakeTimers();
  const loading = vi.spyOn(toast, 'loading').mockReturnValue('copying');
  const dismiss = vi.spyOn(toast, 'dismiss').mockReturnValue('copying');
  const importEntries = () =>
    new Promise<never>((_, reject) => setTimeout(() => reject(new Error('The disk is full.')), 5000));
  globalThis.dolva = fakeDolva({ explorer: { ...disk.explorer, importEntries } }).api;
  const copied = explorer().importEntries({ sources: ['/scans/site'], targetDir: ROOT, mode: 'copy' });
  await vi.advanceTimersByTimeAsync(4900);
  expect(loading.mock.calls).toEqual([['Copying site…']]);
  expect(dismiss).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(100);
  await copied;
  expect(dismiss).toHaveBeenCalledWith('copying');
  vi.useRealTimers();
});

test('a response that arrives after another folder was opened is ignored', async () => {
  const late = explorer().createEntry({ parent: PLANS, name: 'b', kind: 'folder' });
  explorer().init('/work/other');
  await late;
  expect(explorer()).toMatchObject({ rootPath: '/work/other', selected: null, expanded: {} });
});
