import { OrthographicCamera } from 'three';
import { expect, test } from 'vitest';
import { ElementScene } from '../elements/ElementScene';
import type { ModelViewport } from '../scene/ModelViewport';
import { boxModel } from '../testing/boxModel';
import { elementFilter } from './elementFilter';
import { hostPointAt, screenYOfHeight } from './hostPoints';
import { identityIdCodec } from './idCodec';
import { PatchedScene } from './PatchedScene';

const box = { size: [1, 1, 1], at: [0, 0, 0] } as const;
const elements = [
  { ...box, id: 'ground', storey: 'Ground', storeyId: 'g1' },
  { ...box, id: 'upper', storey: 'Upper', storeyId: 'u1' },
  { ...box, id: 'site' },
];

test.each([
  [{}, ['ground', 'upper', 'site']],
  [{ storyFilter: { name: 'Ground' } }, ['ground', 'site']],
  [{ storyFilter: { name: 'Ground', ifcId: 'u1' } }, ['upper', 'site']],
  [{ storyFilter: { name: 'Ground' }, hidden: new Set(['site']) }, ['ground']],
  [{ isolated: new Set(['upper', 'gone']), hidden: new Set(['gone']) }, ['upper']],
  [{ isolated: new Set<string>() }, []],
])('%o shows %o', async (filters, shown) => {
  const scene = await ElementScene.build(boxModel(elements));
  scene.setFilter(elementFilter(filters, identityIdCodec));
  expect(scene.elements.filter(({ visible }) => visible).map(({ id }) => id)).toEqual(shown);
  scene.dispose();
});

test('points are returned in metres with z up, and heights are converted back to the canvas', async () => {
  const site = boxModel([{ id: 'tower', size: [10, 20, 10], at: [0, 0, -2] }]);
  const scene = new PatchedScene(await ElementScene.build(site));
  // Looks from the south, and shows 30 metres to each side of the centre.
  const ortho = new OrthographicCamera(-30, 30, 30, -30, 0.01, 1000);
  ortho.position.set(0, 10, 100);
  ortho.updateMatrixWorld();
  const canvas = {
    clientHeight: 600,
    getBoundingClientRect: () => ({ left: 0, top: 0, width: 600, height: 600 }),
  };
  const viewport = {
    mode: 'side',
    ortho,
    activeCamera: ortho,
    cut: null,
    canvas,
  } as unknown as ModelViewport;
  const pointAt = (x: number, y: number) => {
    const point = hostPointAt(viewport, scene, identityIdCodec, x, y);
    return point && [point.id, ...[point.x, point.y, point.z].map(Math.round)];
  };
  expect(pointAt(320, 350)).toEqual(['tower', 2, -3, 5]);
  // A point beside the model is as far away as the model's centre.
  expect(pointAt(500, 300)).toEqual([null, 20, 2, 10]);
  expect(screenYOfHeight(viewport, 5)).toBeCloseTo(350);
  expect(screenYOfHeight({ ...viewport, mode: '3d' } as ModelViewport, 5)).toBeNull();
  scene.dispose();
});
