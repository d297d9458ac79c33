import { Box3, Color, type Mesh, MeshStandardMaterial, SRGBColorSpace } from 'three';
import { expect, test } from 'vitest';
import type { SurfaceFaces, SurfacesFile } from '../../../shared/cad/archicad/surfaces';
import { uuidToIfcGuid } from '../../../shared/cad/ifcGuid';
import { fakeDolva } from '../../dev/fakeDolva';
import { elementOfObject } from '../elementTags';
import { fileBesideModel } from '../loading/filesBeside';
import { boxModel } from '../testing/boxModel';
import { applyArchicadSurfaces } from './applyArchicadSurfaces';

const guidOf = (at: number) => `${at}0000000-0000-4000-8000-000000000000`;
const tagOf = (at: number) => uuidToIfcGuid(guidOf(at)) ?? '';
const surface = (name: string, red: number) => ({ name, color: [red, 0, 0], transparency: 0.5 }) as const;

/** Returns the faces of a wall of 4 × 1 × 3 m in Archicad. The walls stand in a row to the east. */
const facesOf = (at: number, planes: SurfaceFaces['planes']): SurfaceFaces => ({
  guid: guidOf(at).toLowerCase(),
  box: [at * 5, 0, 0, at * 5 + 4, 1, 3],
  planes,
});

/** Creates the same walls in a model with other units and another origin. */
function walls(scale = 1) {
  const own = new MeshStandardMaterial({ name: 'Render', color: new Color(0.5, 0.5, 0.5) });
  const model = boxModel(
    [0, 1, 2].map((at) => ({ id: tagOf(at), size: [4, 3, 1], at: [at * 5 + 2, 0, -0.5], material: own })),
  );
  model.root.scale.setScalar(scale);
  model.root.position.set(-7, 2, 40);
  const look = () => {
    const found: Record<string, number> = {};
    model.root.traverse((object) => {
      const { material, geometry } = object as Mesh<Mesh['geometry'], MeshStandardMaterial>;
      if (!material) return;
      const key = `${[0, 1, 2].find((at) => tagOf(at) === elementOfObject(object))} ${material.name}`;
      found[key] = (found[key] ?? 0) + (geometry.index?.count ?? 0) / 3;
    });
    return found;
  };
  return { model, own, look };
}

async function apply(file: Partial<SurfacesFile> | string, { model }: ReturnType<typeof walls>) {
  const readFileBuffer = async () =>
    new TextEncoder().encode(typeof file === 'string' ? file : JSON.stringify(file));
  globalThis.dolva = fakeDolva({ fs: { readFileBuffer } }).api;
  await applyArchicadSurfaces(model, '/cache/model.ifc');
}

test.each([1, 0.1])(
  'triangles on painted planes get the right surface in a model with scale %s',
  async (scale) => {
    const house = walls(scale);
    const surfaces = [surface('Render', 1), surface('Brick', 0.5), surface('Tiles', 0.2)];
    const faces = [
      // The south side is brick. The plane north of the wall and the inclined one contain none of its faces.
      facesOf(0, [
        [1, 0, -1, 0, 0],
        [2, 0, 1, 0, 1.02],
        [2, 0, 0.2, 0.98, 3],
      ]),
      // All sides of the second wall are tiled.
      facesOf(1, [
        [2, -1, 0, 0, -5],
        [2, 1, 0, 0, 9],
        [2, 0, -1, 0, 0],
        [2, 0, 1, 0, 1],
        [2, 0, 0, -1, 0],
        [2, 0, 0, 1, 3],
      ]),
      { guid: guidOf(2), box: [1], planes: 'damaged' } as unknown as SurfaceFaces,
    ];
    await apply({ surfaces, faces }, house);
    expect(house.look()).toEqual({ '0 Render': 10, '0 Brick': 2, '1 Tiles': 12, '2 Render': 12 });
    expect(house.own.color).toEqual(new Color().setRGB(1, 0, 0, SRGBColorSpace));
    expect(house.own.opacity).toBe(1);
    const whole = new Box3().setFromObject(house.model.root);
    expect(whole.max.x - whole.min.x).toBeCloseTo(14 * scale);
  },
);

test('faces stay unchanged if the model doesn’t match its position in Archicad', async () => {
  const house = walls();
  const places = [
    [90, 0, 0],
    [0, 50, 0],
    [0, 0, 70],
  ] as const;
  const faces = places.map(
    ([x, y, z], at): SurfaceFaces => ({
      guid: guidOf(at),
      box: [x, y, z, x + 4, y + 1, z + 3],
      planes: [[0, 0, -1, 0, -y]],
    }),
  );
  await apply({ surfaces: [surface('Brick', 1)], faces }, house);
  expect(house.look()).toEqual({ '0 Render': 12, '1 Render': 12, '2 Render': 12 });
});

test('without a readable surfaces file, exported colours are treated as sRGB', async () => {
  const house = walls();
  await apply('{', house);
  expect(house.own.color).toEqual(new Color().setRGB(0.5, 0.5, 0.5, SRGBColorSpace));
});

test.each([
  ['/cache/a b/model.ifc', '/cache/a b/textures/Oak #1.png'],
  ['C:\\cache\\model.ifc', 'C:\\cache\\textures/Oak #1.png'],
  ['https://a.example/m/model.ifc?v=1', 'https://a.example/m/textures/Oak%20%231.png'],
])('an image beside %s is found', (model, path) => {
  expect(fileBesideModel(model, 'textures/Oak #1.png')).toBe(path);
});
