import { beforeEach, expect, test, vi } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { makeFileTab } from './documents';
import { EditorTabsStore } from './EditorTabsStore';
import { TabState } from './TabState';

const tabs = EditorTabsStore.getState;
const idOf = (path: string) => makeFileTab(path).id;
const open = (...paths: string[]) => {
  for (const path of paths) tabs().openTab(makeFileTab(path));
};
const openPaths = () => tabs().tabs.map(({ src }) => src);

beforeEach(() => {
  globalThis.dolva = fakeDolva().api;
  tabs().reset();
});

test('the two spellings of a path are one tab only where the system ignores case', () => {
  open('/a/B.pdf', '/a/b.pdf');
  expect(tabs().tabs).toHaveLength(2);
  tabs().reset();
  globalThis.dolva = fakeDolva({ platform: 'win32' }).api;
  open('C:\\Work\\Plan.PDF', 'c:/work/plan.pdf');
  expect(tabs().tabs).toHaveLength(1);
});

test('the tab to the right takes over from a closed one, else the last', () => {
  open('/1', '/2', '/3');
  tabs().setActive(idOf('/2'));
  tabs().closeTab(idOf('/2'));
  expect(tabs().activeTabId).toBe(idOf('/3'));
  tabs().closeTab(idOf('/3'));
  expect(tabs().activeTabId).toBe(idOf('/1'));
});

test('tabs that come back go in front of those opened meanwhile', () => {
  open('/new');
  tabs().restoreTabs([makeFileTab('/old'), makeFileTab('/new')], idOf('/old'));
  expect(openPaths()).toEqual(['/old', '/new']);
  expect(tabs().activeTabId).toBe(idOf('/new'));
});

test('closing a folder leaves its neighbours', () => {
  open('/p/older/b.txt', '/p/old/a.txt', '/p/old');
  tabs().closeByPrefix('/p/old/');
  expect(openPaths()).toEqual(['/p/older/b.txt']);
  expect(tabs().activeTabId).toBe(idOf('/p/older/b.txt'));
});

test('what follows a document in its program ends with its name, and what was written there moves after that', () => {
  const told: string[] = [];
  globalThis.dolva = fakeDolva({
    unsent: { move: (from: string, to: string) => told.push(`${from} ${to}`) },
  }).api;
  const editors = new TabState(
    (id) => id,
    (id) => told.push(id),
    { endsWithName: true },
  );
  open('/p/old/House.rvt');
  editors.of(idOf('/p/old/House.rvt'));
  tabs().renamePrefix('/p/old/', '/p/new');
  expect(told).toEqual([idOf('/p/old/House.rvt'), '/p/old /p/new']);
  expect(editors.of(idOf('/p/new/House.rvt'))).toBe(idOf('/p/new/House.rvt'));
});

test('a renamed folder takes its tabs along, with what their viewers keep', () => {
  const end = vi.fn();
  const places = new TabState(() => ({ page: 1 }), end);
  open('/p/old/a.txt', '/p/older/b.txt', '/p/new/a.txt');
  tabs().openTab({ ...makeFileTab('/p/old/c.txt'), title: 'My own name' });
  tabs().setMissing(idOf('/p/new/a.txt'), true);
  places.of(idOf('/p/old/a.txt')).page = 7;

  tabs().renamePrefix('/p/old', '/p/new');
  // The file that existed at this path before was replaced.
  expect(openPaths()).toEqual(['/p/new/a.txt', '/p/older/b.txt', '/p/new/c.txt']);
  expect(tabs().tabs.map(({ title }) => title)).toEqual(['a.txt', 'b.txt', 'My own name']);
  expect(tabs().missing).toEqual({});
  expect(tabs().activeTabId).toBe(idOf('/p/new/c.txt'));
  expect(places.of(idOf('/p/new/a.txt')).page).toBe(7);

  tabs().closeTab(idOf('/p/new/a.txt'));
  expect(end).toHaveBeenCalledWith({ page: 7 });
});
