import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ModelPatch } from '../../../shared/cad/live';
import type { PrepareResult } from '../../../shared/records/models';
import { fakeDolva } from '../../dev/fakeDolva';
import { glbOf } from '../loading/gltf/testing/glbOf';
import { HostModel } from './HostModel';

const MIB = 1024 * 1024;
const element = (id: string) => ({ name: id, extras: { id }, mesh: 0 });

/** Elements that the simulated program exports. */
let exported: readonly string[] = [];
let prepared: Partial<PrepareResult> = {};
let size = 1;
/** Delays the reading of files until it resolves. */
let reading = Promise.resolve();
let core: ReturnType<typeof fakeDolva>;
let host: HostModel | null = null;

beforeEach(() => {
  [exported, prepared, size, reading] = [['wall', 'door'], {}, 1, Promise.resolve()];
  core = fakeDolva({
    models: {
      prepare: async () => ({ status: 'ready', app: 'revit', path: '/cache/model.glb', ...prepared }),
      cancelPrepare: async () => {},
    },
    fs: {
      stat: async () => ({ exists: true, kind: 'file', size, ext: '', name: '', mime: null, mtimeMs: 0 }),
      async readFileBuffer(path) {
        const ids = path === '/cache/model.glb' ? exported : path.slice('/patches/'.length, -4).split('+');
        await reading;
        return glbOf(ids.map(element));
      },
    },
  });
  globalThis.dolva = core.api;
});
afterEach(() => host?.dispose());

const phase = () => host?.state.getState().load.phase;
const elements = () => host?.shown?.scene.elements.map(({ id }) => id).sort();
const patch = (change: Partial<ModelPatch>): ModelPatch => ({
  path: `/patches/${change.ids?.join('+')}.glb`,
  ids: [],
  empty: [],
  removed: [],
  revision: null,
  seq: 1,
  ...change,
});

async function open(app = 'revit'): Promise<HostModel> {
  host = new HostModel('/house.rvt', app, 0);
  await vi.waitFor(() => expect(phase()).not.toMatch(/preparing|reading|parsing|merging/));
  return host;
}

test('a model includes the changes since its export, and applies later ones', async () => {
  prepared = { patches: [patch({ ids: ['roof'] }), patch({ removed: ['door'] })] };
  const model = await open();
  expect(elements()).toEqual(['roof', 'wall']);
  // The old shape is wrong even if the file with the new one can't be read.
  reading = Promise.reject(new Error('gone'));
  expect(await model.applyPatch(patch({ ids: ['wall'] }))).toBeNull();
  expect(elements()).toEqual(['roof']);
});

test('changes made while a new export loads are applied to it', async () => {
  const model = await open();
  const { scene } = model.shown ?? {};
  scene?.setFilter(({ id }) => id !== 'stair');
  let read = () => {};
  reading = new Promise((done) => {
    read = done;
  });
  exported = ['wall', 'window', 'stair'];
  const refresh = model.refresh();
  // The new export already contains this change.
  const early = model.applyPatch(patch({ removed: ['wall'] }));
  await vi.waitFor(() => expect(core.calls.at(-1)?.method).toBe('fs.readFileBuffer'));
  const late = [
    model.applyPatch(patch({ ids: ['lamp'] })),
    model.applyPatch(patch({ removed: ['window', 'lamp'] })),
    model.applyPatch(patch({ ids: ['lamp'] })),
  ];
  read();
  await Promise.all([refresh, early, ...late]);
  expect(elements()).toEqual(['lamp', 'stair', 'wall']);
  // The new model is filtered like the last one before its first frame is drawn.
  const hidden = model.shown?.scene.elements.filter(({ visible }) => !visible);
  expect([model.shown?.scene === scene, hidden?.map(({ id }) => id)]).toEqual([false, ['stair']]);
});

test('if a new export fails, the last model stays and the reason is shown', async () => {
  const model = await open();
  prepared = { status: 'busy', message: 'Revit shows a dialog.' };
  await model.refresh();
  expect(model.state.getState()).toMatchObject({
    updating: null,
    updateError: 'The 3D view was not updated: Revit shows a dialog.',
  });
  expect(elements()).toEqual(['door', 'wall']);

  // Loading starts over, so there is no model to patch.
  const patched = model.applyPatch(patch({ ids: ['lamp'] }));
  model.retry({ force: true });
  expect(await patched).toBeNull();
  expect(core.calls.map(({ method }) => method)).toContain('models.cancelPrepare');
  await vi.waitFor(() => expect(phase()).toBe('blocked'));
});

test.each([
  [600, '/cache/model.glb', 'The exported model is 600.0 MB, more than the viewer can open (512.0 MB).'],
  [1, '/cache/model.obj', 'No 3D reader for .obj files.'],
])('an export of %i MiB as %s is refused before it is read', async (mib, path, error) => {
  [size, prepared] = [mib * MIB, { path }];
  await open();
  expect(host?.state.getState().load).toMatchObject({ phase: 'error', error });
  expect(core.calls.map(({ method }) => method)).not.toContain('fs.readFileBuffer');
});

test('a large export is loaded only after the user agrees', async () => {
  size = 200 * MIB;
  const model = await open();
  expect(model.state.getState().load).toEqual({ phase: 'confirm', bytes: size });
  model.load({ loadAnyway: true });
  await vi.waitFor(() => expect(phase()).toBe('ready'));
  expect(core.calls.filter(({ method }) => method === 'models.prepare')).toHaveLength(2);
});
