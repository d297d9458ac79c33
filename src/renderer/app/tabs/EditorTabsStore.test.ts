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

test('two spellings of a path share a tab only if the system ignores the letter case', () => {
  open('/a/B.pdf', '/a/b.pdf');
  expect(tabs().tabs).toHaveLength(2);
  tabs().reset();
  globalThis.dolva = fakeDolva({ platform: 'win32' }).api;
  open('C:\\Work\\Plan.PDF', 'c:/work/plan.pdf');
  expect(tabs().tabs).toHaveLength(1);
});

test('closing the active tab activates the one to its right, or else the last one', () => {
  open('/1', '/2', '/3');
  tabs().setActive(idOf('/2'));
  tabs().closeTab(idOf('/2'));
  expect(tabs().activeTabId).toBe(idOf('/3'));
  tabs().closeTab(idOf('/3'));
  expect(tabs().activeTabId).toBe(idOf('/1'));
});

test('restored tabs are placed before those that are already open', () => {
  open('/new');
  tabs().restoreTabs([makeFileTab('/old'), makeFileTab('/new')], idOf('/old'));
  expect(openPaths()).toEqual(['/old', '/new']);
  expect(tabs().activeTabId).toBe(idOf('/new'));
});

test('closing the tabs of a folder doesn’t affect folders with a similar name', () => {
  open('/p/older/b.txt', '/p/old/a.txt', '/p/old');
  tabs().closeByPrefix('/p/old/');
  expect(openPaths()).toEqual(['/p/older/b.txt']);
  expect(tabs().activeTabId).toBe(idOf('/p/older/b.txt'));
});

test('renaming a file ends the connection to its program, and then moves its unsent text', () => {
  const events: string[] = [];
  globalThis.dolva = fakeDolva({
    unsent: { move: (from: string, to: string) => events.push(`${from} ${to}`) },
  }).api;
  const editors = new TabState(
    (id) => id,
    (id) => events.push(id),
    { endsWithName: true },
  );
  open('/p/old/House.rvt');
  editors.of(idOf('/p/old/House.rvt'));
  tabs().renamePrefix('/p/old/', '/p/new');
  expect(events).toEqual([idOf('/p/old/House.rvt'), '/p/old /p/new']);
  expect(editors.of(idOf('/p/new/House.rvt'))).toBe(idOf('/p/new/House.rvt'));
});

test('renaming a folder updates its tabs and keeps the state of their viewers', () => {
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

test('on macOS, tabs find their files in a renamed folder, however its name was spelled', () => {
  globalThis.dolva = fakeDolva({ platform: 'darwin' }).api;
  open('/p/Bu\u0308ro/Pla\u0308ne/A.pdf', '/p/B\u00FCro/B.pdf');
  tabs().renamePrefix('/p/B\u00FCro', '/p/Office');
  expect(openPaths()).toEqual(['/p/Office/Pla\u0308ne/A.pdf', '/p/Office/B.pdf']);
});
