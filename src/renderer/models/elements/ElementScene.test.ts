import {
  BoxGeometry,
  Mesh,
  MeshStandardMaterial,
  OrthographicCamera,
  PerspectiveCamera,
  PlaneGeometry,
  Raycaster,
  Texture,
  Vector3,
} from 'three';
import { expect, test } from 'vitest';
import { setElementTag } from '../elementTags';
import { boxModel } from '../testing/boxModel';
import { ElementScene } from './ElementScene';
import { setTextureFrame } from './TextureFrame';

const wood = new MeshStandardMaterial();
const near = { id: 'near', size: [2, 2, 2], at: [0, -1, 0] } as const;
const far = { id: 'far', size: [2, 2, 2], at: [0, -1, -5], material: wood } as const;
const aside = { id: 'aside', size: [2, 2, 2], at: [10, -1, 0] } as const;

const drawn = ({ buckets }: ElementScene) =>
  buckets.map(({ mesh, geometry }) => (mesh.visible ? Math.min(geometry.drawRange.count, 1e6) : 0));

const forwards = new Vector3(0, 0, -1);

test('elements with the same material share a mesh, but can be hidden and picked separately', async () => {
  const model = boxModel([near, far, aside]);
  const scene = await ElementScene.build(model);
  expect(model.root.children).toEqual([]);
  expect(scene.buckets.map(({ fullIndex }) => fullIndex.length)).toEqual([72, 36]);

  const ray = new Raycaster(new Vector3(0, 0, 10), forwards);
  expect(scene.pickHit(ray)).toEqual({ id: 'near', distance: 9 });
  scene.setHighlight(new Set(['near', 'aside']), ['near', 'far']);
  expect([...scene.shownHover]).toEqual(['far']);

  scene.setFilter(({ id }) => id === 'far');
  expect(drawn(scene)).toEqual([0, 36]);
  expect(scene.pick(ray)).toBe('far');
  expect([scene.selectedOverlay.visible, scene.hoverOverlay.visible]).toEqual([false, true]);
  expect(scene.lines?.geometry.drawRange.count).toBe(24);

  scene.setFilter(() => false);
  expect([...drawn(scene), scene.lines?.visible, scene.visibleBox()]).toEqual([0, 0, false, null]);
  scene.setFilter(null);
  expect(drawn(scene)).toEqual([72, 36]);
  expect(scene.selectedOverlay.visible).toBe(true);
  scene.dispose();
});

test('a wall that a plan cuts open is picked instead of the floor below it', async () => {
  const wall = { id: 'wall', size: [1, 3, 1], at: [0, 0, 0] } as const;
  const floor = { id: 'floor', size: [9, 0.3, 9], at: [0, -0.299999, 0] } as const;
  const scene = await ElementScene.build(boxModel([floor, wall]));
  const down = new Vector3(0, -1, 0);
  expect(scene.pick(new Raycaster(new Vector3(0, 10, 0), down, 8.8))).toBe('wall');
  expect(scene.pick(new Raycaster(new Vector3(2, 10, 0), down, 8.8))).toBe('floor');
  scene.dispose();
});

test('picking respects the near and far distances, and finds a wall from inside its room', async () => {
  const room = { id: 'room', size: [40, 4, 6], at: [0, -2, 0] } as const;
  const scene = await ElementScene.build(boxModel([room, far, { ...near, at: [0, -1, -8] }]));
  expect(scene.pickHit(new Raycaster(new Vector3(), forwards))).toEqual({ id: 'room', distance: 3 });
  expect(scene.pick(new Raycaster(new Vector3(), forwards, 3.5))).toBe('far');
  expect(scene.pick(new Raycaster(new Vector3(), forwards, 0, 2))).toBeNull();
  scene.dispose();
});

test('the faces of a mirrored mesh still point outwards', async () => {
  const model = boxModel([near]);
  model.root.scale.set(-1, 1, 1);
  const { buckets } = await ElementScene.build(model);
  const { positions, normals, fullIndex } = buckets[0] ?? expect.unreachable();
  const [a, b, c] = [...fullIndex].map((vertex) => new Vector3().fromArray(positions, vertex * 3));
  const face = b?.sub(a as Vector3).cross(c?.sub(a as Vector3) as Vector3);
  expect(face?.dot(new Vector3().fromArray(normals, (fullIndex[0] ?? 0) * 3))).toBeGreaterThan(0);
});

test('lines are drawn at borders and folds, but not within flat or slightly curved faces', async () => {
  const model = boxModel([]);
  const add = (id: string, mesh: Mesh) => model.root.add(mesh) && setElementTag(mesh, id);
  add('flat', new Mesh(new PlaneGeometry(1, 1, 4, 4), wood));
  const leaf = new PlaneGeometry(1, 1).rotateX(0.4).translate(0, 0, 9);
  add('cut out', new Mesh(leaf, new MeshStandardMaterial({ alphaTest: 0.5 })));
  // Its vertices aren't shared and one face is inside out, as is common in real files.
  const loose = new BoxGeometry(1, 1, 1).toNonIndexed();
  const turned = loose.getAttribute('position');
  for (const axis of [0, 1, 2]) {
    const first = turned.getComponent(0, axis);
    turned.setComponent(0, axis, turned.getComponent(1, axis));
    turned.setComponent(1, axis, first);
  }
  add('box', new Mesh(loose, wood));
  const scene = await ElementScene.build(model);
  const lines = scene.elements.map(({ id, edgeCount }) => [id, edgeCount / 2]);
  expect(lines).toEqual([
    ['flat', 16],
    ['cut out', 0],
    ['box', 12],
  ]);
});

test('textures keep the coordinates of the model unless the material has a texture frame', async () => {
  const uvOf = async (material: MeshStandardMaterial) => {
    const { buckets } = await ElementScene.build(boxModel([{ ...near, material }]));
    return buckets[0]?.geometry.getAttribute('uv')?.array;
  };
  const given = new BoxGeometry().getAttribute('uv').array;
  expect(await uvOf(new MeshStandardMaterial())).toBeUndefined();
  expect(await uvOf(new MeshStandardMaterial({ map: new Texture() }))).toEqual(given);
  const framed = new MeshStandardMaterial({ map: new Texture() });
  setTextureFrame(framed, { xSize: 1, ySize: 1, rotation: 0, fromCorner: true });
  expect(Math.max(...((await uvOf(framed)) ?? []))).toBe(2);
});

test('a cancelled build rejects with an AbortError', async () => {
  const building = ElementScene.build(boxModel([near]), { signal: AbortSignal.abort() });
  await expect(building).rejects.toMatchObject({ name: 'AbortError', message: 'aborted' });
});

test('a selection box takes the elements inside it or all that it touches', async () => {
  const sheet = { id: 'sheet', size: [0, 2, 2], at: [-6, -1, 0] } as const;
  const scene = await ElementScene.build(boxModel([near, aside, sheet]));
  const camera = new OrthographicCamera(-20, 20, 20, -20, 0.1, 100);
  camera.position.z = 50;
  const box = (left: number, right: number) => ({ x0: right / 20, y0: 0.5, x1: left / 20, y1: -0.5 });
  const select = (left: number, right: number) => [
    scene.elementsInRect(camera, box(left, right), 'inside'),
    scene.elementsInRect(camera, box(left, right), 'touch'),
  ];
  expect(select(-2, 2)).toEqual([['near'], ['near']]);
  expect(select(-0.61, 12)).toEqual([
    ['near', 'aside'],
    ['near', 'aside'],
  ]);
  expect(select(-0.59, 9)).toEqual([[], ['near', 'aside']]);
  expect(select(-7, -5)).toEqual([['sheet'], ['sheet']]);
  expect(scene.screenBounds(camera, ['near', 'gone'], 400, 400)).toEqual({
    x0: 190,
    y0: 190,
    x1: 210,
    y1: 210,
  });
  scene.dispose();
});

test('a selection box ignores the parts of an element behind the camera', async () => {
  const scene = await ElementScene.build(
    boxModel([{ id: 'floor', size: [1, 0.1, 100], at: [0, -2, 0] }, near]),
  );
  const camera = new PerspectiveCamera(50, 1, 0.1, 100);
  camera.position.z = 5;
  expect(scene.elementsInRect(camera, { x0: -1, y0: -1, x1: 1, y1: -0.5 }, 'touch')).toEqual(['near']);
  scene.dispose();
});
