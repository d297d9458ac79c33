import { expect, test, vi } from 'vitest';
import type { LookRequest, LookResult, LookShot } from '../../shared/records/look';
import { fakeDolva } from '../dev/fakeDolva';
import { glbOf } from '../models/loading/gltf/testing/glbOf';
import { lookAtModel } from './lookAtModel';
import { startModelLookBridge } from './startModelLookBridge';

const file = await glbOf([{ name: 'Wall', mesh: 0 }]);
let endExport = () => {};
const exported = new Promise<void>((resolve) => {
  endExport = resolve;
});

/**
 * Simulates a core in which every model is a single wall. Preparing a model fails if its name contains
 * "busy", and waits for `endExport` if it contains "exporting".
 */
function openCore() {
  const fake = fakeDolva({
    models: {
      prepare: async (path) => {
        if (path.includes('exporting')) await exported;
        return path.includes('busy')
          ? { status: 'failed', app: 'none', path, message: 'Archicad is busy.' }
          : { status: 'ready', app: 'none', path };
      },
    },
    fs: {
      stat: async () => ({ exists: true, kind: 'file', size: 1, ext: '', name: '', mime: null, mtimeMs: 0 }),
      readFileBuffer: async () => file.slice(),
    },
  });
  globalThis.dolva = fake.api;
  return fake;
}

const ask = (path: string, ...shots: Partial<LookShot>[]): LookRequest => ({
  id: path,
  path,
  refresh: false,
  width: 512,
  height: 384,
  shots: shots.map((shot) => ({ view: '3d', ...shot })),
});

test.each<[string, readonly Partial<LookShot>[], string]>([
  ['busy.pln', [{}], 'Archicad is busy.'],
  ['a.obj', [{}], 'No viewer for .obj files.'],
  [
    'a.glb',
    [{ view: 'drawing' }],
    'A .glb file has no 2D drawings of its own; look at it with view "plan", "section" or "elevation", drawn from the 3D model.',
  ],
])("explains why %s can't be shown", async (path, shots, error) => {
  openCore();
  expect(await lookAtModel(ask(path, ...shots))).toEqual({ id: path, ok: false, error });
});

test("a failed shot contains the reason, and doesn't affect the others", async () => {
  const { calls } = openCore();
  // Drawing fails, because the test environment has no WebGL.
  const result = await lookAtModel(ask('a.glb', { view: 'plan' }, { view: 'drawing' }));
  expect(result).toMatchObject({
    ok: true,
    model: { path: 'a.glb', element_count: 1 },
    shots: [
      { shot: 1, view: 'plan', title: 'failed', png: '', notes: [/^this shot failed: ./] },
      { shot: 2, view: 'drawing', notes: [/has no 2D drawings/] },
    ].map(({ notes, ...shot }) => ({ ...shot, notes: notes.map((note) => expect.stringMatching(note)) })),
  });
  const reads = () => calls.filter(({ method }) => method === 'fs.readFileBuffer').length;
  await lookAtModel(ask('a.glb', {}));
  expect(reads()).toBe(1);
  await lookAtModel(ask('b.glb', {}));
  await lookAtModel(ask('a.glb', {}));
  await lookAtModel(ask('c.glb', {}));
  await lookAtModel(ask('a.glb', {}));
  expect(reads()).toBe(3);
});

test('a look at a PDF or another model doesn’t wait for an export', async () => {
  const { calls, push } = openCore();
  startModelLookBridge();
  startModelLookBridge();
  push('modelLook.onRequest', ask('exporting.pln', {}));
  push('modelLook.onRequest', ask('slow.glb', {}, {}));
  push('modelLook.onRequest', ask('a.pdf', {}));
  const answered = () =>
    calls
      .filter(({ method }) => method === 'modelLook.respond')
      .map(({ args }) => (args[0] as LookResult).id);
  await vi.waitFor(() => expect(answered().sort()).toEqual(['a.pdf', 'slow.glb']), 10_000);
  endExport();
  await vi.waitFor(() => expect(answered()).toHaveLength(3));
});

test('without shots, the elements are counted', async () => {
  openCore();
  expect(await lookAtModel(ask('a.glb'))).toMatchObject({ ok: true, model: { element_count: 1 }, shots: [] });
});
