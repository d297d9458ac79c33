import { beforeEach, expect, test, vi } from 'vitest';
import type { WindowNews } from '../../../shared/records/app';
import type { ExplorerChange } from '../../../shared/records/files';
import { fakeDolva } from '../../dev/fakeDolva';
import { makeFileTab } from './documents';
import { EditorTabsStore } from './EditorTabsStore';
import { watchOpenFiles } from './watchOpenFiles';

beforeEach(() => void vi.stubGlobal('window', new EventTarget()));

test('a document stays open when its folder is renamed in another window', async () => {
  let tell = (_news: WindowNews) => {};
  globalThis.dolva = fakeDolva({
    window: {
      onNews(listener) {
        tell = listener;
        return () => {};
      },
    },
    // The code under test reads only the field `exists`.
    fs: { stat: async (path) => ({ exists: path === '/villa/plans/a.txt' }) as never },
  }).api;
  const stop = watchOpenFiles();
  const { openTab, reset } = EditorTabsStore.getState();
  openTab(makeFileTab('/villa/sheets/a.txt'));
  await vi.waitFor(() => expect(EditorTabsStore.getState().missing).not.toEqual({}));
  tell({ kind: 'moved', from: '/villa/sheets', to: '/villa/plans' });
  await vi.waitFor(() => expect(EditorTabsStore.getState().missing).toEqual({}));
  expect(EditorTabsStore.getState().tabs).toMatchObject([{ src: '/villa/plans/a.txt' }]);
  stop();
  reset();
});

test('a file that doesn’t exist yet is reported as missing, and is shown when it exists', async () => {
  let exists = false;
  let isOutOfReach = false;
  let tell = (_change: ExplorerChange) => {};
  globalThis.dolva = fakeDolva({
    explorer: {
      followFiles: () => {},
      onChanged(listener) {
        tell = listener;
        return () => {};
      },
    },
    // The code under test reads only these fields.
    fs: { stat: async () => ({ exists, isOutOfReach }) as never },
  }).api;
  const stop = watchOpenFiles();
  const { openTab, reset } = EditorTabsStore.getState();
  const tab = makeFileTab('/villa/report.txt');
  openTab(tab);
  const missing = () => Object.keys(EditorTabsStore.getState().missing);
  await vi.waitFor(() => expect(missing()).toEqual([tab.id]));
  exists = true;
  tell({ root: '/villa', dirs: ['/villa'], files: ['/villa/report.txt'], overflow: false });
  await vi.waitFor(() => expect(missing()).toEqual([]));
  // Its server may not respond for a while.
  [exists, isOutOfReach] = [false, true];
  window.dispatchEvent(new Event('focus'));
  await new Promise((resolve) => setTimeout(resolve));
  expect(missing()).toEqual([]);
  stop();
  reset();
});

test('a change that wasn’t reported shows when the window gets the focus, and other documents stay as they are', async () => {
  const times = { '/villa/a.pdf': 1, '/villa/b.pdf': 1 };
  const fake = fakeDolva({
    // The code under test reads only these fields.
    fs: {
      stat: async (path) => ({ exists: true, size: 1, mtimeMs: times[path as keyof typeof times] }) as never,
    },
  });
  globalThis.dolva = fake.api;
  const stop = watchOpenFiles();
  const { openTab, reset } = EditorTabsStore.getState();
  for (const path of Object.keys(times)) openTab(makeFileTab(path));
  const versions = () => EditorTabsStore.getState().fileVersion;
  await new Promise((resolve) => setTimeout(resolve));
  times['/villa/a.pdf'] = 2;
  window.dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(versions()).toEqual({ '/villa/a.pdf': 1 }));
  times['/villa/b.pdf'] = 2;
  fake.push('explorer.onChanged', { root: '/villa', dirs: [], files: [], overflow: true });
  await vi.waitFor(() => expect(versions()).toEqual({ '/villa/a.pdf': 1, '/villa/b.pdf': 1 }));
  stop();
  reset();
});
