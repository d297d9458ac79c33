import { expect, test, vi } from 'vitest';
import type { ExplorerChange } from '../../../shared/records/files';
import { fakeDolva } from '../../dev/fakeDolva';
import { makeFileTab } from './documents';
import { EditorTabsStore } from './EditorTabsStore';
import { watchOpenFiles } from './watchOpenFiles';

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
