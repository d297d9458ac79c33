import { Raycaster, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { ElementScene } from '../elements/ElementScene';
import { boxModel } from '../testing/boxModel';
import { PatchedScene } from './PatchedScene';

const wall = { id: 'wall', size: [4, 3, 1], at: [0, 0, 0] } as const;
const door = { id: 'door', size: [1, 2, 1], at: [0, 0, 3] } as const;
const ids = (scene: PatchedScene) => scene.elements.map(({ id }) => id);
const fromFront = () => new Raycaster(new Vector3(0, 1, 20), new Vector3(0, 0, -1));

test('patches replace, add and remove elements without changing the base scene', async () => {
  const scene = new PatchedScene(await ElementScene.build(boxModel([wall, door])));
  scene.setHighlight(new Set(['wall']), null);
  scene.setVisualStyle('wireframe', false);

  const stats = await scene.applyPatch(boxModel([{ ...wall, size: [4, 3, 2] }]), ['wall'], []);
  expect(stats).toEqual({ deltaElements: 1, deltaTriangles: 12, patches: 1, baseTriangles: 24 });
  expect(ids(scene)).toEqual(['door', 'wall']);
  expect(scene.delta?.byId.get('wall')?.box.max.z).toBeCloseTo(1);
  expect(scene.delta?.selectedOverlay.visible).toBe(true);
  expect(scene.delta?.style).toBe('wireframe');

  await scene.applyPatch(boxModel([{ ...wall, at: [0, 0, 6] }]), ['wall'], ['door']);
  expect(ids(scene)).toEqual(['wall']);
  expect(scene.pick(fromFront())).toBe('wall');
  scene.setFilter(({ id }) => id !== 'wall');
  expect([scene.pick(fromFront()), scene.visibleBox()]).toEqual([null, null]);
  scene.setFilter(null);

  await scene.applyPatch(null, ['wall'], []);
  expect([ids(scene), scene.delta]).toEqual([[], null]);
  scene.dispose();
});

test('a cancelled patch leaves the scene unchanged', async () => {
  const scene = new PatchedScene(await ElementScene.build(boxModel([wall])));
  await scene.applyPatch(boxModel([door]), ['door'], []);
  const { delta } = scene;
  await expect(scene.applyPatch(boxModel([door]), ['door'], [], AbortSignal.abort())).rejects.toThrow(
    'aborted',
  );
  expect([scene.delta, scene.patches]).toEqual([delta, 1]);
  scene.dispose();
});
