import { expect, test } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { glbOf } from '../../models/loading/gltf/testing/glbOf';
import { loadLookModel, prepareLookModel } from './loadLookModel';

const named = (...ids: readonly string[]) =>
  glbOf(ids.map((id) => ({ name: id, mesh: 0, extras: { element_id: id } })));

test('the agent sees the exported model with all later changes', async () => {
  const files = new Map([
    ['/model.glb', await named('1', '2', '3')],
    ['/patch-1.glb', await named('2', '4')],
  ]);
  const patch = { path: '/patch-1.glb', ids: ['2', '4'], empty: [], removed: ['3'], revision: null, seq: 1 };
  const { api, calls } = fakeDolva({
    models: {
      prepare: async () => ({ status: 'ready', app: 'revit', path: '/model.glb', patches: [patch] }),
    },
    fs: {
      stat: async () => ({ exists: true, kind: 'file', size: 1, ext: '', name: '', mime: null, mtimeMs: 0 }),
      readFileBuffer: async (path) => files.get(path)?.slice() ?? new Uint8Array(),
    },
  });
  globalThis.dolva = api;
  const { elements } = await loadLookModel('/house.rvt', await prepareLookModel('/house.rvt', false));
  expect(elements.map(({ id, shape }) => [id, shape !== undefined])).toEqual([
    ['1', true],
    ['2', true],
    ['4', true],
  ]);
  expect(JSON.stringify(calls)).toContain('"ofAgent":true');
});
