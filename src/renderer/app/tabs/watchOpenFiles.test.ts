import { expect, test, vi } from 'vitest';
import type { WindowNews } from '../../../shared/records/app';
import type { ExplorerChange } from '../../../shared/records/files';
import { fakeDolva } from '../../dev/fakeDolva';
import { makeFileTab } from './documents';
import { EditorTabsStore } from './EditorTabsStore';
import { watchOpenFiles } from './watchOpenFiles';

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
  let tell = (_change: ExplorerChange) => {};
  globalThis.dolva = fakeDolva({
    explorer: {
      followFiles: () => {},
      onChanged(listener) {
        tell = listener;
        return () => {};
      },
    },
    // The code under test reads only the field `exists`.
    fs: { stat: async () => ({ exists }) as never },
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
  stop();
  reset();
});
