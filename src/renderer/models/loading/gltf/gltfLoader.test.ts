import { Box3, DoubleSide, type Mesh } from 'three';
import { expect, test, vi } from 'vitest';
import { fakeDolva } from '../../../dev/fakeDolva';
import { loadGltf } from './gltfLoader';
import { glbOf } from './testing/glbOf';

test('a node with an id is an element, regardless of the names of its meshes', async () => {
  const extras = { id: 417, family: 'Basic Wall', type: 'Brick 300', category: 'Walls', level: 'Ground' };
  const file = await glbOf([{ name: '417', extras, mesh: 0 }], [{ name: 'Wall body', pieces: 2 }]);
  const model = await loadGltf(file);
  const name = 'Basic Wall: Brick 300';
  expect(model.elements).toEqual([{ id: '417', name, type: 'Walls', storey: 'Ground' }]);
  expect(model.meshCount).toBe(2);
});

test('other nodes are identified by name, or by a number if they have none', async () => {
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

test('meshes have normals and double-sided materials', async () => {
  const model = await loadGltf(await glbOf([{ mesh: 0 }]));
  const [mesh] = (model.objectsByElement.get('mesh-1') ?? []) as readonly Mesh[];
  expect(mesh?.geometry.hasAttribute('normal')).toBe(true);
  expect(mesh?.material).toMatchObject({ side: DoubleSide });
});

test('a cancelled load rejects with an AbortError', async () => {
  const loading = loadGltf(await glbOf([{ mesh: 0 }]), { signal: AbortSignal.abort() });
  await expect(loading).rejects.toMatchObject({ name: 'AbortError', message: 'aborted' });
});

/** Returns a glTF document with one triangle, whose vertices and image are in separate files. */
const document = (bin: string, nodes: readonly object[] = [{ mesh: 0 }]) => ({
  asset: { version: '2.0' },
  scene: 0,
  scenes: [{ nodes: [0] }],
  nodes,
  meshes: [{ primitives: [{ attributes: { POSITION: 0 }, material: 0 }] }],
  materials: [{ pbrMetallicRoughness: { baseColorFactor: [1, 0, 0, 1], baseColorTexture: { index: 0 } } }],
  textures: [{ source: 0 }],
  images: [{ uri: 'https://example.com/seen.png' }],
  accessors: [{ bufferView: 0, componentType: 5126, count: 3, type: 'VEC3', min: [0, 0, 0], max: [1, 1, 0] }],
  bufferViews: [{ buffer: 0, byteLength: 36 }],
  buffers: [{ byteLength: 36, uri: bin }],
});

const loadBeside = (file: object, isForeign = false) => {
  globalThis.dolva = fakeDolva({
    fs: {
      readFileBuffer: async (path) => {
        if (path !== '/models/parts/the house.bin') throw new Error(`no ${path}`);
        return new Uint8Array(Float32Array.of(0, 0, 0, 1, 0, 0, 0, 1, 0).buffer);
      },
    },
  }).api;
  return loadGltf(new TextEncoder().encode(JSON.stringify(file)), { path: '/models/house.gltf', isForeign });
};

test('only files beside a model are read', async () => {
  // Node doesn't have this class, but the loader uses it.
  vi.stubGlobal('ProgressEvent', Event);
  const model = await loadBeside(document('./parts/the%20house.bin'));
  const [mesh] = (model.objectsByElement.get('mesh-1') ?? []) as readonly Mesh[];
  expect(mesh?.geometry.getAttribute('position').count).toBe(3);
  // Without its image, the surface is red instead of black.
  expect(mesh?.material).toMatchObject({ map: null, color: { r: 1, g: 0, b: 0 } });
});

test('meshes compressed with meshopt are read', async () => {
  const triangle =
    'oAAAATwAAAD//wE8AAAAfn0AAAEMAAAA/wEMAAAAfgAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA==';
  const packed = { buffer: 0, byteLength: 67, byteStride: 12, count: 3, mode: 'ATTRIBUTES' };
  const { root } = await loadBeside({
    ...document(''),
    buffers: [{ byteLength: 67, uri: `data:;base64,${triangle}` }, { byteLength: 36 }],
    bufferViews: [{ buffer: 1, byteLength: 36, extensions: { EXT_meshopt_compression: packed } }],
    extensionsUsed: ['EXT_meshopt_compression'],
    extensionsRequired: ['EXT_meshopt_compression'],
  });
  expect(new Box3().setFromObject(root).max.toArray()).toEqual([1, 1, 0]);
});

test('materials of the older kind keep their colour', async () => {
  const model = await loadBeside({
    ...document('./parts/the%20house.bin'),
    materials: [{ extensions: { KHR_materials_pbrSpecularGlossiness: { diffuseFactor: [0, 1, 0, 1] } } }],
  });
  const [mesh] = (model.objectsByElement.get('mesh-1') ?? []) as readonly Mesh[];
  expect(mesh?.material).toMatchObject({ color: { r: 0, g: 1, b: 0 }, metalness: 0 });
});

test('a guessed unit and lines that are left out are reported', async () => {
  const file = document('./parts/the%20house.bin', [
    { scale: [2000, 2000, 2000], mesh: 0, children: [1] },
    { mesh: 1 },
  ]);
  const [
    {
      primitives: [triangle],
    },
  ] = file.meshes as [(typeof file.meshes)[0]];
  const lines = { primitives: [{ ...triangle, mode: 3 }] };
  const { root, warnings } = await loadBeside({ ...file, meshes: [...file.meshes, lines] }, true);
  expect(root.scale.x).toBe(0.01);
  expect(warnings).toEqual([
    expect.stringContaining('Shown in centimetres'),
    expect.stringContaining('Left out 1 part without faces'),
  ]);
});

test('figures stand in the pose and scale of their bones and morph targets', async () => {
  const values = [
    // Corners, their bones and weights, and the displacement of the morph target.
    Float32Array.of(0, 0, 0, 1, 0, 0, 0, 1, 0),
    Uint16Array.of(0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0),
    Float32Array.of(1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0),
    Float32Array.of(0, 0, 0, 0, 0, 0, 0, 0.8, 0),
  ];
  const types = ['VEC3', 'VEC4', 'VEC4', 'VEC3'];
  const { root, objectsByElement } = await loadBeside({
    ...document(''),
    // The transform of the figure itself has no effect, because its bones place it.
    nodes: [
      { children: [1, 2, 3] },
      { name: 'Person', mesh: 0, skin: 0, scale: [5, 5, 5] },
      { name: 'Bone', scale: [100, 100, 100], translation: [0, 0, 7] },
      { name: 'Leaf', mesh: 0, translation: [0, 500, 0] },
    ],
    skins: [{ joints: [2] }],
    meshes: [
      {
        weights: [0.5],
        primitives: [{ attributes: { POSITION: 0, JOINTS_0: 1, WEIGHTS_0: 2 }, targets: [{ POSITION: 3 }] }],
      },
    ],
    accessors: values.map((array, bufferView) => ({
      bufferView,
      componentType: array instanceof Uint16Array ? 5123 : 5126,
      count: 3,
      type: types[bufferView],
    })),
    bufferViews: values.map(({ byteLength }, buffer) => ({ buffer, byteLength })),
    buffers: values.map(({ buffer, byteLength }) => ({
      byteLength,
      uri: `data:;base64,${Buffer.from(buffer).toString('base64')}`,
    })),
  });
  root.updateMatrixWorld(true);
  const topOf = (id: string) => {
    const [object] = objectsByElement.get(id) ?? [];
    return (
      object &&
      new Box3()
        .setFromObject(object)
        .max.toArray()
        .map((value) => +value.toFixed(3))
    );
  };
  expect(topOf('Person')).toEqual([100, 140, 7]);
  expect(topOf('Leaf')).toEqual([1, 501.4, 0]);
});

test('a surface whose image has an unknown compression keeps its colour', async () => {
  const model = await loadBeside({
    ...document('./parts/the%20house.bin'),
    textures: [{ extensions: { KHR_texture_basisu: { source: 0 } } }],
    extensionsUsed: ['KHR_texture_basisu'],
    extensionsRequired: ['KHR_texture_basisu'],
  });
  const [mesh] = (model.objectsByElement.get('mesh-1') ?? []) as readonly Mesh[];
  expect(mesh?.material).toMatchObject({ map: null, color: { r: 1, g: 0, b: 0 } });
});

test.each([
  [document('gone.bin'), 'needs "gone.bin"'],
  [document('parts/../../models/parts/the house.bin'), 'needs "the house.bin"'],
  [document('/models/parts/the house.bin'), 'needs "the house.bin"'],
  [document('parts/the house.bin', [{ children: [1] }, { children: [0] }]), 'contain each other'],
])('an incomplete model is rejected with the reason', async (file, reason) => {
  await expect(loadBeside(file)).rejects.toThrow(reason);
});
