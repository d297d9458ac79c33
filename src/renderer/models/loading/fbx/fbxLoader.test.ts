import { Box3, type Mesh } from 'three';
import { expect, test, vi } from 'vitest';
import { fakeDolva } from '../../../dev/fakeDolva';
import { loadFbx } from './fbxLoader';

const triangle = (id: number, name: string) => `
  Geometry: ${id}, "Geometry::", "Mesh" {
    Vertices: *9 {
      a: 0,0,0,500,0,0,0,300,0
    }
    PolygonVertexIndex: *3 {
      a: 0,1,-3
    }
  }
  Model: ${id + 1}, "Model::${name}", "Mesh" {
    Version: 232
  }`;

const connection = (id: number) => `
  C: "OO",${id + 1},0
  C: "OO",${id},${id + 1}`;

// The FBX format uses tabs for nesting.
const file = `; FBX 7.3.0 project file
FBXHeaderExtension: {
  FBXVersion: 7300
}
Objects: {${triangle(10, 'Wall')}${triangle(20, 'Wall')}${triangle(30, '')}
}
Connections: {${[10, 20, 30].map(connection).join('')}
}
`.replaceAll('  ', '\t');

test('meshes of an FBX file become elements by name, and centimetres are converted to metres', async () => {
  const model = await loadFbx(new TextEncoder().encode(file));
  expect(model.elements).toEqual([
    { id: 'Wall', name: 'Wall', type: 'Mesh' },
    { id: 'mesh-1', type: 'Mesh' },
  ]);
  expect(model.objectsByElement.get('Wall')).toHaveLength(2);
  expect(model.root.scale.x).toBe(0.01);
});

test('an FBX file can state another unit', async () => {
  const settings = `GlobalSettings: {
\tProperties70: {
\t\tP: "UnitScaleFactor", "double", "Number", "",100
\t}
}
Objects: {`;
  const inMetres = file.replace('Objects: {', settings);
  const { root } = await loadFbx(new TextEncoder().encode(inMetres));
  expect(new Box3().setFromObject(root).max.x).toBeCloseTo(500);
});

const picture = (id: number, name: string) => `
  Material: ${id}, "Material::${id}", "" {
    ShadingModel: "phong"
  }
  Texture: ${id + 1}, "Texture::${id}", "" {
    FileName: "C:\\office\\${name}"
  }
  Video: ${id + 2}, "Video::${id}", "Clip" {
    RelativeFilename: "..\\office\\${name}"
  }`;

test('images are found beside an FBX file, and surfaces without one keep their colour', async () => {
  vi.stubGlobal('createImageBitmap', async (file: Blob) => ({ width: file.size, close() {} }));
  globalThis.dolva = fakeDolva({
    fs: {
      readFileBuffer: async (path) => {
        if (path !== '/models/house.fbm/wood.png') throw new Error(`no ${path}`);
        return new Uint8Array(7);
      },
    },
  }).api;
  const links = [40, 50].map(
    (id, at) => `
  C: "OO",${id},${at * 10 + 11}
  C: "OP",${id + 1},${id}, "DiffuseColor"
  C: "OO",${id + 2},${id + 1}`,
  );
  const withPictures = file
    .replace(
      '\n}\nConnections: {',
      `${picture(40, 'wood.png')}${picture(50, 'gone.png')}\n}\nConnections: {${links.join('')}`,
    )
    .replaceAll('  ', '\t');
  const model = await loadFbx(new TextEncoder().encode(withPictures), { path: '/models/house.fbx' });
  const walls = (model.objectsByElement.get('Wall') ?? []) as readonly Mesh[];
  expect(walls.map(({ material }) => material)).toMatchObject([
    { map: { image: { width: 7 } } },
    { map: null },
  ]);
});
