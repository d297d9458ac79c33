import { expect, test, vi } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { FakeDisk } from '../explorer/fakeDisk';
import { ExplorerStore } from '../explorer/state/ExplorerStore';
import { makeFileTab } from '../tabs/documents';
import { EditorTabsStore } from '../tabs/EditorTabsStore';
import { FolderStore } from './FolderStore';
import { reopenReturnedFolder } from './reopenReturnedFolder';

const page = new EventTarget();

test.each([
  ['when the window gets the focus', () => page.dispatchEvent(new Event('focus'))],
  ['after a while', () => vi.advanceTimersByTime(3000)],
])('a folder that exists again is reopened with its files %s', async (_when, comes) => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const disk = new FakeDisk('/drive/villa/');
  vi.stubGlobal('window', page);
  const openRoot = vi.fn(async () => ({ ok: true, root: '/drive/villa', name: 'villa', key: 'k' }) as const);
  globalThis.dolva = fakeDolva({
    explorer: { ...disk.explorer, openRoot },
    // The code under test reads only the field `exists`.
    fs: { stat: async () => ({ exists: true }) as never },
  }).api;
  const folder = { path: '/drive/villa', name: 'villa', key: 'k', projectId: 'p', error: null };
  FolderStore.setState({ folder: { ...folder, status: 'missing' } });
  const stop = reopenReturnedFolder();
  const { init, refreshAll, reset } = ExplorerStore.getState();
  init('/drive/villa');
  await refreshAll();
  disk.remove('/drive/villa');
  await refreshAll();
  const tab = makeFileTab('/drive/villa/notes.txt');
  EditorTabsStore.getState().openTab(tab);
  EditorTabsStore.getState().setMissing(tab.id, true);
  expect(openRoot).not.toHaveBeenCalled();
  disk.add('/drive/villa/');
  comes();
  await vi.waitFor(() => expect(openRoot).toHaveBeenCalledWith('/drive/villa'));
  await vi.waitFor(() => expect(FolderStore.getState().folder?.status).toBe('ready'));
  await vi.waitFor(() => expect(EditorTabsStore.getState().missing).toEqual({}));
  stop();
  reset();
  vi.useRealTimers();
});
