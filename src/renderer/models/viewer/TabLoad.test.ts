import { afterEach, beforeEach, expect, test } from 'vitest';
import type { PrepareResult } from '../../../shared/records/models';
import { EditorTabsStore } from '../../app/tabs/EditorTabsStore';
import { fakeDolva } from '../../dev/fakeDolva';
import { glbOf } from '../loading/gltf/testing/glbOf';
import { loadForTab } from './TabLoad';

const { openTab, closeTab, reset } = EditorTabsStore.getState();

/** Functions that let the core finish preparing a file, keyed by its path. */
const finishPreparing = new Map<string, () => void>();

beforeEach(async () => {
  const bytes = await glbOf([{ name: 'Wall', mesh: 0 }]);
  const prepare = (path: string) =>
    new Promise<PrepareResult>((resolve) => {
      if (finishPreparing.has(path)) throw new Error(`${path} is loaded twice.`);
      finishPreparing.set(path, () => resolve({ status: 'ready', app: 'none', path }));
    });
  globalThis.dolva = fakeDolva({
    models: { prepare },
    fs: { readFileBuffer: async () => bytes.slice() },
  }).api;
});

afterEach(() => {
  finishPreparing.clear();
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
  finishPreparing.get('/house.glb')?.();
  expect(await Promise.race([hidden, shown.then((phase) => `shown: ${phase}`)])).toBe('shown: ready');
});

test('loading stops when the tab is closed or another model is loaded', async () => {
  const first = show('first');
  const second = show('second');
  closeTab('second');
  for (const finish of finishPreparing.values()) finish();
  expect(await Promise.all([first, second])).toEqual(['error', 'error']);
});
