import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { Stop } from '../../../shared/lifecycle';
import type { FileStat } from '../../../shared/records/files';
import { type FakeDolva, fakeDolva } from '../../dev/fakeDolva';
import { ProjectsStore } from '../projects/ProjectsStore';
import { type DocumentTab, EditorTabsStore } from '../tabs/EditorTabsStore';
import {
  bindWorkbenchSession,
  persistWorkbenchSession,
  restoreChatTabsFor,
  restoreEditorTabs,
  unbindWorkbenchSession,
} from './workbenchSession';

const projects = () => ProjectsStore.getState();
const chat = (id: string) => ({
  id,
  name: id,
  updated_at: '',
  commands: [],
  model: null,
  reasoning_effort: null,
});

let core: FakeDolva;
let disk: Map<string, unknown>;
let stop: Stop;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('window', new EventTarget());
  disk = new Map();
  core = fakeDolva({
    fs: { stat: async () => ({ kind: 'file' }) as FileStat },
    store: {
      get: async (key) => disk.get(key) ?? null,
      set: async (key, value) => void disk.set(key, value),
      delete: async (key) => void disk.delete(key),
    },
  });
  vi.stubGlobal('dolva', core.api);
  ProjectsStore.setState({ chatsByProject: { house: [chat('a'), chat('b')] } });
  stop = persistWorkbenchSession();
});
afterEach(() => {
  stop();
  unbindWorkbenchSession();
  EditorTabsStore.getState().reset();
  projects().reset();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const writes = () => core.calls.filter(({ method }) => method === 'store.set');
const openChats = () => projects().chatTabs.map(({ chatId }) => chatId);

test('the chats of a folder are restored, except for deleted ones', async () => {
  bindWorkbenchSession('/work/house', 'house');
  for (const id of ['a', 'deleted', 'b', 'a']) projects().select('house', id);
  await vi.advanceTimersByTimeAsync(250);
  expect(writes()).toHaveLength(1);
  expect(writes()[0]?.args[0]).toBe('workbench:session:%2Fwork%2Fhouse');

  projects().select(null, null);
  await restoreChatTabsFor('/work/house', 'house', () => true);
  expect(openChats()).toEqual(['a', 'b']);
  expect(projects().selectedChatId).toBe('a');
});

test('closing a folder saves pending changes, which don’t affect the next folder', async () => {
  bindWorkbenchSession('/work/house', 'house');
  projects().select('house', 'b');
  unbindWorkbenchSession();
  expect(writes()).toHaveLength(1);
  projects().select('house', 'a');
  await vi.advanceTimersByTimeAsync(1000);
  expect(writes()).toHaveLength(1);
});

test('the tabs of the window that leaves a folder last are kept', async () => {
  const key = 'workbench:session:%2Fwork%2Fhouse';
  bindWorkbenchSession('/work/house', 'house');
  projects().select('house', 'b');
  await vi.advanceTimersByTimeAsync(250);
  for (const leave of [() => window.dispatchEvent(new Event('pagehide')), unbindWorkbenchSession]) {
    // Another window with the same folder has saved its session.
    await core.api.store.set(key, { chats: { ids: ['a'], activeId: 'a' } });
    leave();
    expect(await core.api.store.get(key)).toMatchObject({ chats: { ids: ['b'], activeId: 'b' } });
  }
});

test('a closed folder gets no tabs, and a damaged session results in one draft', async () => {
  await core.api.store.set('workbench:session:%2Fwork%2Fhouse', { chats: { ids: ['a', 7], activeId: [] } });
  await restoreChatTabsFor('/work/house', 'house', () => false);
  expect(openChats()).toEqual([]);
  await restoreChatTabsFor('/work/house', 'house', () => true);
  expect(openChats()).toEqual(['a', null]);
});

test('deleted documents aren’t opened again, but those on an unreachable server are', async () => {
  const stats = {
    deleted: { kind: null },
    remote: { kind: null, isOutOfReach: true },
    here: { kind: 'file' },
  };
  vi.spyOn(core.api.fs, 'stat').mockImplementation(
    async (path) => stats[path.split('/').at(-1) as keyof typeof stats] as FileStat,
  );
  const tabs = Object.keys(stats).map((id) => ({ id, title: id, kind: 'text', src: `/work/house/${id}` }));
  await core.api.store.set('workbench:session:%2Fwork%2Fhouse', { editor: { tabs, activeTabId: null } });
  await restoreEditorTabs('/work/house', () => true);
  expect(EditorTabsStore.getState().tabs.map(({ id }) => id)).toEqual(['remote', 'here']);
});

describe('after the page froze', () => {
  const tab = (id: string): DocumentTab => ({ id, title: id, kind: 'text', src: `/work/house/${id}` });
  const openTabs = () => EditorTabsStore.getState().tabs.map(({ id }) => id);

  async function open(): Promise<void> {
    await restoreEditorTabs('/work/house', () => true);
    await restoreChatTabsFor('/work/house', 'house', () => true);
    bindWorkbenchSession('/work/house', 'house');
  }

  /** Ends the page without `pagehide`, and starts the next one. */
  async function startAgain(): Promise<void> {
    const left = new Map(disk);
    stop();
    unbindWorkbenchSession();
    EditorTabsStore.getState().reset();
    projects().reset();
    ProjectsStore.setState({ chatsByProject: { house: [chat('a'), chat('b')] } });
    disk = left;
    stop = persistWorkbenchSession();
    await open();
  }

  test('its folder opens without the document that had just come to the front', async () => {
    await open();
    projects().select('house', 'a');
    for (const id of ['plan', 'notes', 'bomb']) {
      EditorTabsStore.getState().openTab(tab(id));
      await vi.advanceTimersByTimeAsync(id === 'bomb' ? 1000 : 6000);
    }
    await startAgain();
    expect(openTabs()).toEqual(['plan', 'notes']);
    expect(openChats()).toEqual(['a']);
  });

  test('its folder opens without the chat that had just been restored', async () => {
    await open();
    projects().select('house', 'a');
    await vi.advanceTimersByTimeAsync(6000);
    projects().select('house', 'b');
    await vi.advanceTimersByTimeAsync(1000);
    await startAgain();
    expect(openChats()).toEqual(['a', 'b']);
    await startAgain();
    // A new chat is in front.
    expect(openChats()).toEqual(['a', null]);
  });

  test('a document that has just been opened is restored if the page was left as usual', async () => {
    await open();
    EditorTabsStore.getState().openTab(tab('plan'));
    window.dispatchEvent(new Event('pagehide'));
    await startAgain();
    expect(openTabs()).toEqual(['plan']);
  });
});
