import { DoubleSide, type Mesh } from 'three';
import { expect, test } from 'vitest';
import { loadGltf } from './gltfLoader';
import { glbOf } from './testing/glbOf';

test('a node with an id is an element, whatever its pieces are called', async () => {
  const extras = { id: 417, family: 'Basic Wall', type: 'Brick 300', category: 'Walls', level: 'Ground' };
  const file = await glbOf([{ name: '417', extras, mesh: 0 }], [{ name: 'Wall body', pieces: 2 }]);
  const model = await loadGltf(file);
  const name = 'Basic Wall: Brick 300';
  expect(model.elements).toEqual([{ id: '417', name, type: 'Walls', storey: 'Ground' }]);
  expect(model.meshCount).toBe(2);
});

test('other nodes are known by their names, those without a name by a number', async () => {
  const file = await glbOf([
    { name: 'Front door', mesh: 0 },
    { name: 'Roof', children: [2] },
    { name: 'mesh_12_1', mesh: 0 },
    { mesh: 0 },
    { name: 'c3-f1', extras: { id: 'c3-f1', name: ' ', type: 'Brep', layer: 'Site' }, mesh: 0 },
  ]);
  expect((await loadGltf(file)).elements).toEqual([
    { id: 'Front_door', name: 'Front door', type: 'Mesh' },
    { id: 'Roof', name: 'Roof', type: 'Object' },
    { id: 'mesh-1', name: expect.stringMatching(/^mesh_0/), type: 'Mesh' },
    { id: 'c3-f1', name: 'Brep', type: 'Brep', storey: 'Site' },
  ]);
});

test('meshes are complete for the views', async () => {
  const model = await loadGltf(await glbOf([{ mesh: 0 }]));
  const [mesh] = (model.objectsByElement.get('mesh-1') ?? []) as readonly Mesh[];
  expect(mesh?.geometry.hasAttribute('normal')).toBe(true);
  expect(mesh?.material).toMatchObject({ side: DoubleSide });
});

test('a cancelled load ends with an AbortError', async () => {
  const loading = loadGltf(await glbOf([{ mesh: 0 }]), { signal: AbortSignal.abort() });
  await expect(loading).rejects.toMatchObject({ name: 'AbortError', message: 'aborted' });
});
