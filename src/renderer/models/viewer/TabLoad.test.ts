import { afterEach, beforeEach, expect, test } from 'vitest';
import type { PrepareResult } from '../../../shared/records/models';
import { EditorTabsStore } from '../../app/tabs/EditorTabsStore';
import { fakeDolva } from '../../dev/fakeDolva';
import { glbOf } from '../loading/gltf/testing/glbOf';
import { loadForTab } from './TabLoad';

const { openTab, closeTab, reset } = EditorTabsStore.getState();

/** Functions that let the core finish preparing a file. */
let preparing: (() => void)[] = [];
const finishPreparing = () => {
  for (const finish of preparing) finish();
};

beforeEach(async () => {
  const bytes = await glbOf([{ name: 'Wall', mesh: 0 }]);
  const prepare = (path: string) =>
    new Promise<PrepareResult>((resolve) => {
      preparing.push(() => resolve({ status: 'ready', app: 'none', path }));
    });
  globalThis.dolva = fakeDolva({
    models: { prepare },
    fs: { readFileBuffer: async () => bytes.slice() },
  }).api;
});

afterEach(() => {
  preparing = [];
  reset();
});

/** Opens the tab of a file and returns the phase in which loading its model ends. */
function show(name: string): Promise<string> {
  const tab = { id: name, title: name, kind: 'model', src: `/${name}.glb` } as const;
  openTab(tab);
  return new Promise((finish) => {
    loadForTab(
      tab,
      0,
      { loadAnyway: false },
      {
        preview: { isShown: false, add: () => {} },
        tell: () => {},
        finish: ({ phase }) => finish(phase),
      },
    );
  });
}

test('a model continues to load while its tab is hidden, and is passed to the view that shows it last', async () => {
  const hidden = show('house');
  const shown = show('house');
  finishPreparing();
  expect(await Promise.race([hidden, shown.then((phase) => `shown: ${phase}`)])).toBe('shown: ready');
});

test('loading stops when another model is loaded or the tab is closed, and starts again with the tab', async () => {
  const replaced = show('first');
  const closed = show('second');
  closeTab('second');
  const reopened = show('second');
  finishPreparing();
  expect(await Promise.all([replaced, closed, reopened])).toEqual(['error', 'error', 'ready']);
});
