import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Stop } from '../../../shared/lifecycle';
import { type FakeDolva, fakeDolva } from '../../dev/fakeDolva';
import { ProjectsStore } from '../projects/ProjectsStore';
import {
  bindWorkbenchSession,
  persistWorkbenchSession,
  restoreChatTabsFor,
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
let stop: Stop;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('window', new EventTarget());
  core = fakeDolva();
  vi.stubGlobal('dolva', core.api);
  ProjectsStore.setState({ chatsByProject: { house: [chat('a'), chat('b')] } });
  stop = persistWorkbenchSession();
});
afterEach(() => {
  stop();
  unbindWorkbenchSession();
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
