import { beforeEach, expect, test } from 'vitest';
import type { PrepareResult } from '../../../shared/records/models';
import { fakeDolva } from '../../dev/fakeDolva';
import { glbOf } from '../loading/gltf/testing/glbOf';
import { loadModel } from './loadModel';

const MIB = 1024 * 1024;
/** Result and file size that the simulated core reports. */
let prepared: Partial<PrepareResult> = {};
let size = 1;
let reads = 0;

beforeEach(async () => {
  reads = 0;
  const bytes = await glbOf([{ name: 'Wall', mesh: 0 }]);
  globalThis.dolva = fakeDolva({
    models: { prepare: async (path) => ({ status: 'ready', app: 'none', path, ...prepared }) },
    fs: {
      stat: async () => ({ exists: true, kind: 'file', size, ext: '', name: '', mime: null, mtimeMs: 0 }),
      readFileBuffer: async () => {
        reads += 1;
        return bytes.slice();
      },
    },
  }).api;
});

const load = (src: string, loadAnyway = false) =>
  loadModel(src, { loadAnyway, signal: new AbortController().signal, tell: () => {} });

test('a model has the warnings from its preparation', async () => {
  size = 1;
  prepared = { path: '/cache/model.glb', approximate: true, warning: 'An older export is shown.' };
  const end = await load('/house.blend');
  if (end.phase !== 'ready') return expect.unreachable(JSON.stringify(end));
  const { model, scene } = end.model;
  expect([model.approximate, model.warnings[0]]).toEqual([true, 'An older export is shown.']);
  expect([...scene.byId.keys()]).toEqual(['Wall']);
  end.model.dispose();
});

test.each([
  [
    '/a.ifc',
    513,
    true,
    'blocked',
    'This model is 513.0 MB, more than the viewer can open (512.0 MB). Open it in the default app',
  ],
  ['/a.fbx', 120, true, 'error', 'This FBX is 120.0 MB'],
  ['/a.glb', 151, false, 'confirm', ''],
  ['/a.obj', 1, false, 'error', 'No viewer for .obj files.'],
])('%s of %i MB (agreed: %s) ends as "%s" before it is read', async (src, mib, agreed, phase, text) => {
  prepared = {};
  size = mib * MIB;
  const end = await load(src, agreed);
  expect(end.phase).toBe(phase);
  expect(JSON.stringify(end)).toContain(text);
  expect(reads).toBe(0);
});
