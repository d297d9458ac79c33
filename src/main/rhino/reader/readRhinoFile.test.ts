import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import loadLibrary, { type File3dm, type GeometryBase, type ObjectAttributes } from 'rhino3dm';
import { Box3, type BufferAttribute, type Mesh, type MeshStandardMaterial, Vector3 } from 'three';
import { beforeAll, expect, test } from 'vitest';
import { loadGltf } from '../../../renderer/models/loading/gltf/gltfLoader';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { readRhinoFile } from './readRhinoFile';

let rhino: Awaited<ReturnType<typeof loadLibrary>>;
beforeAll(async () => {
  rhino = await loadLibrary();
});

type Point = readonly [x: number, y: number, z: number];

const named = (name: string, more: object = {}): ObjectAttributes =>
  Object.assign(new rhino.ObjectAttributes(), { name, ...more });
const line = (from: Point, to: Point) => new rhino.PolylineCurve([[...from], [...to]]);

/** Creates a horizontal square face. */
function square([x, y, z]: Point, size: number) {
  const mesh = new rhino.Mesh();
  for (const [right, back] of [
    [0, 0],
    [size, 0],
    [size, size],
    [0, size],
  ] as const) {
    mesh.vertices().add(x + right, y + back, z);
  }
  mesh.faces().addQuadFace(0, 1, 2, 3);
  mesh.normals().computeNormals();
  return mesh;
}

function box(size: number) {
  const corners = [0, size].map((at) => [at, at, at]);
  return Reflect.construct(rhino.BoundingBox, corners).toBrep() as ReturnType<
    typeof rhino.Brep.tryConvertBrep
  >;
}

function place(file: File3dm, block: number, by: Point, scale = 1): GeometryBase {
  const transform = Object.assign(rhino.Transform.translationXYZ(...by), { m00: scale });
  const { id } = file.instanceDefinitions().findIndex(block);
  return Reflect.construct(rhino.InstanceReference, [id, transform]);
}

const define = (file: File3dm, name: string, part: GeometryBase) =>
  file.instanceDefinitions().add(name, '', '', '', [0, 0, 0], [part], [named('part')]);

async function read(fill: (file: File3dm) => void) {
  const file = new rhino.File3dm();
  file.settings().modelUnitSystem = rhino.UnitSystem.Millimeters;
  fill(file);
  const folder = temporaryFolder();
  const path = join(folder, 'Hütte.3dm');
  writeFileSync(path, file.toByteArray());
  const result = await readRhinoFile(path, join(folder, 'model.glb'), () => {});
  const { root } = await loadGltf(new Uint8Array(readFileSync(join(folder, 'model.glb'))));
  const shown = (name: string) => {
    const id = result.package.objects.find((object) => object.name === name)?.id ?? '';
    const node = root.getObjectByName(id);
    const parts: Mesh[] = [];
    node?.traverse((part) => {
      if ('geometry' in part) parts.push(part as Mesh);
    });
    const { min, max } = new Box3();
    if (node) new Box3().setFromObject(node).clone().getSize(max);
    return {
      node,
      bounds: node ? new Box3().setFromObject(node) : new Box3(min, max),
      meshes: parts,
      kinds: parts.map(({ type }) => type),
      colors: parts.map(({ material }) =>
        (material as MeshStandardMaterial).color.toArray().map((part) => Number(part.toFixed(2))),
      ),
      points: parts.map(({ geometry }) => geometry.index?.count ?? geometry.attributes.position?.count),
    };
  };
  return { ...result, shown, scene: root.children[0]?.userData };
}

test('a model far from the origin is moved there, in metres and with Y up', async () => {
  const {
    scene,
    shown,
    package: read3dm,
  } = await read((file) => {
    file.objects().add(line([200_000, 1000, 0], [201_000, 1000, 3000]), named('Post'));
  });
  expect(scene).toMatchObject({ units: 'Millimeters', unit_scale_m: 0.001, origin: [200_500, 1000, 1500] });
  const { min, max } = shown('Post').bounds;
  expect([...min.toArray(), ...max.toArray()]).toEqual(
    [-0.5, -1.5, 0, 0.5, 1.5, 0].map((n) => expect.closeTo(n)),
  );
  expect(read3dm.catalog).toMatchObject({ title: 'Hütte.3dm', units: 'Millimeters', unit_scale_m: 0.001 });
});

test('a point left at the world’s origin neither moves nor coarsens a model far away, and stays small', async () => {
  const site = (file: File3dm) => {
    for (let post = 0; post < 12; post += 1) {
      const x = 400_123_000 + post * 1000;
      file.objects().add(line([x, 5_300_457_000, 0], [x, 5_300_457_000, 3000]), named(`Post ${post}`));
    }
    // Rhino saves the vertices of a distant mesh in double precision as well.
    const mesh = square([0, 0, 0], 160);
    mesh
      .vertices()
      .toPoint3dArray()
      .forEach(([x = 0, y = 0, z = 0], vertex) => {
        mesh.vertices().setPoint3dAt(vertex, [400_123_000 + x, 5_300_457_000 + y, z]);
      });
    file.objects().add(mesh, named('Meshed'));
    const body = box(160);
    body.transform(rhino.Transform.translationXYZ(400_123_000, 5_300_457_000, 0));
    file.objects().add(body, named('Body'));
  };
  const clean = await read(site);
  const withPoint = await read((file) => {
    site(file);
    file.objects().addPoint([0, 0, 0], named('Left'));
  });
  expect(withPoint.scene).toEqual(clean.scene);
  expect(withPoint.shown('Post 3').bounds).toEqual(clean.shown('Post 3').bounds);
  for (const name of ['Meshed', 'Body']) {
    const { x, z } = withPoint.shown(name).bounds.getSize(new Vector3());
    expect([x, z]).toEqual([expect.closeTo(0.16, 4), expect.closeTo(0.16, 4)]);
  }
  const { min, max } = withPoint.shown('Left').bounds;
  expect(min.x).toBeCloseTo(-400_128, -2);
  expect(max.x - min.x).toBeLessThan(1);
});

test('bodies are drawn with their edges, and black ones are lightened so that their shape is visible', async () => {
  const { meshed, unmeshed, undrawn, shown, nodes } = await read((file) => {
    file.objects().add(square([0, 0, 0], 1000), named('Plate'));
    file.objects().add(box(500), named('Bare'));
    file.objects().add(line([0, 0, 0], [1, 0, 0]), named('Axis'));
    file.objects().add(new rhino.Point([0, 0, 0]), named('Mark', { visible: false }));
    const dot = Reflect.construct(rhino.TextDot, ['Hello', [0, 0, 0]]);
    file.objects().add(dot, named('Dot'));
  });
  expect({ meshed, unmeshed, undrawn, nodes }).toEqual({ meshed: 2, unmeshed: 0, undrawn: 1, nodes: 4 });
  const grey = [200, 203, 210].map((part) => Number((part / 255).toFixed(2)));
  expect(shown('Plate')).toMatchObject({ kinds: ['Mesh'], colors: [grey], points: [6] });
  const dark = [200, 203, 210].map((part) => Number(((part / 255) * 0.35).toFixed(2)));
  expect(shown('Bare')).toMatchObject({
    kinds: ['Mesh', 'LineSegments'],
    points: [36, 24],
    colors: [grey, dark],
  });
  expect(shown('Axis').colors).toEqual([[0, 0, 0]]);
  expect(shown('Mark')).toMatchObject({ points: [6], node: { userData: { hidden: true } } });
  expect(shown('Dot').node).toBeUndefined();
});

/**
 * Returns the volume that the triangles enclose, in cubic metres. It is only correct if all of them face
 * outwards.
 */
function volumeOf(mesh: Mesh | undefined): number {
  const { index = null, attributes = {} } = mesh?.geometry ?? {};
  const at = (place: number) =>
    new Vector3().fromBufferAttribute(attributes.position as BufferAttribute, index?.getX(place) ?? 0);
  let volume = 0;
  for (let place = 0; place < (index?.count ?? 0); place += 3) {
    volume += at(place).dot(at(place + 1).cross(at(place + 2))) / 6;
  }
  return volume;
}

test('the faces of bodies without meshes are created from their edges', async () => {
  const { shown, unmeshed } = await read((file) => {
    const column = Reflect.construct(rhino.Cylinder, [Reflect.construct(rhino.Circle, [1000]), 2000]);
    file.objects().add(rhino.Extrusion.createCylinderExtrusion(column, true, true), named('Column'));
    file.objects().add(rhino.Extrusion.createPipeExtrusion(column, 500, true, true), named('Pipe'));
    const ball = Reflect.construct(rhino.Sphere, [[0, 0, 0], 1000]);
    file.objects().add(rhino.Brep.createFromSphere(ball), named('Ball'));
    file.objects().addSphere(ball, named('Surface'));
  });
  expect(unmeshed).toBe(0);
  const round = 8 * Math.sin(Math.PI / 8);
  const sphere = (4 / 3) * Math.PI;
  const volumes = ['Pipe', 'Column', 'Ball', 'Surface'].map((name) => volumeOf(shown(name).meshes[0]));
  expect(volumes).toEqual([0.75 * 2 * round, 2 * round, sphere, sphere].map((n) => expect.closeTo(n, 0)));
});

/**
 * Encoded text object that says "Hello", 5 units to the right of the origin. The library can read texts but
 * not create them.
 */
const TEXT =
  '+n8CAPsAAAAAAAAA+/8CABQAAAAAAAAAELLmXWtI1BGAFAAQgwEi8LTNkQX8/wIAwwAAAAAAAAAQBwAAAAAAAAAAABRAAAAAAAAAGE' +
  'AAAAAAAAAAAAAAAAAAAPA/AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA8D8AAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA' +
  'AADwPwAAAAAAAAAAAAAAAAAAAAAAAAAAAADwPwAAAAAAAAAAAAAAAAYAAABIAGUAbABsAG8AAAABAAAAAAAAAAAABgAAAEEAcgBpAG' +
  'EAbAAAAJABAAAAAAAAAAAIQOoxrG//fwKAAAAAAAAAAAA=';

test('a file with texts can be read, including their positions', async () => {
  const { package: read3dm, shown } = await read((file) => {
    const archive = { version: 10_000, archive3dm: 60, opennurbs: -1_869_833_980, data: TEXT };
    file.objects().add(rhino.CommonObject.decode(archive) as GeometryBase, named('Title'));
    file.objects().add(square([0, 0, 0], 1000), named('Plate'));
  });
  const place = [5, expect.any(Number), 0];
  expect(read3dm.objects[0]).toMatchObject({ type: 'Annotation', bounds: [place, place] });
  expect(shown('Plate').kinds).toEqual(['Mesh']);
});

test('curves are sampled, and polylines keep their corners', async () => {
  const { shown } = await read((file) => {
    const corners = new rhino.PolylineCurve([
      [0, 0, 0],
      [1, 0, 0],
      [1, 1, 0],
    ]);
    file.objects().add(corners, named('Corners'));
    file.objects().addCircle(Reflect.construct(rhino.Circle, [1000]), named('Circle'));
  });
  expect(shown('Corners').points).toEqual([4]);
  expect(shown('Circle').points).toEqual([128]);
  expect(shown('Circle').bounds.max.toArray()).toEqual([1, 0, 1].map((n) => expect.closeTo(n)));
});

test('blocks are drawn where they are placed, nested up to eight levels deep', async () => {
  const { package: read3dm, shown } = await read((file) => {
    let inner = define(file, 'Level 1', square([0, 0, 0], 1000));
    const placed = (depth: number) => named(`${depth} deep`);
    for (let depth = 1; depth <= 9; depth += 1) {
      file.objects().add(place(file, inner, [0, 0, 1000], -1), placed(depth));
      inner = define(file, `Level ${depth + 1}`, place(file, inner, [0, 0, 1000]));
    }
  });
  // Objects inside blocks aren't listed separately.
  expect(read3dm.objects.map(({ name }) => name)).toEqual(
    [1, 2, 3, 4, 5, 6, 7, 8, 9].map((n) => `${n} deep`),
  );
  expect(read3dm.catalog.blocks[0]).toMatchObject({ name: 'Level 1', objects: 1 });
  expect(read3dm.objects[1]?.bounds).toEqual([
    [-1000, 0, 2000],
    [0, 1000, 2000],
  ]);
  const { min, max } = shown('8 deep').bounds;
  expect([...min.toArray(), ...max.toArray()]).toEqual([-1, 8, -1, 0, 8, 0].map((n) => expect.closeTo(n)));
  expect(shown('9 deep').node).toBeUndefined();
});

test('layers have their full path, and objects take their colours', async () => {
  const color = (r: number, g: number, b: number) => ({ r, g, b, a: 255 });
  const { package: read3dm } = await read((file) => {
    const walls = Object.assign(new rhino.Layer(), { name: 'Walls', color: color(10, 20, 30) });
    file.layers().add(walls);
    const parentLayerId = file.layers().get(0).id;
    const inner = { name: 'Inner', parentLayerId, visible: false, color: color(1, 2, 3) };
    file.layers().add(Object.assign(new rhino.Layer(), inner));
    const attributes = named('W', { layerIndex: 1 });
    attributes.setUserString('Fire', 'F 90');
    file.objects().add(line([0, 0, 0], [1, 0, 0]), attributes);
    const own = { layerIndex: 0, colorSource: rhino.ObjectColorSource.ColorFromObject };
    file.objects().add(line([0, 0, 0], [1, 0, 0]), named('O', { ...own, objectColor: color(7, 8, 9) }));
  });
  const [walls, inner] = read3dm.catalog.layers;
  expect(inner).toMatchObject({ path: 'Walls::Inner', parent: walls?.id, visible: false });
  expect(read3dm.objects).toMatchObject([
    { layer: inner?.id, layer_path: 'Walls::Inner', color: [1, 2, 3], user_text: { Fire: 'F 90' } },
    { layer: walls?.id, color: [7, 8, 9] },
  ]);
});
