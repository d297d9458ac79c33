import { expect, test } from 'vitest';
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

// The format counts tabs.
const file = `; FBX 7.3.0 project file
FBXHeaderExtension: {
  FBXVersion: 7300
}
Objects: {${triangle(10, 'Wall')}${triangle(20, 'Wall')}${triangle(30, '')}
}
Connections: {${[10, 20, 30].map(connection).join('')}
}
`.replaceAll('  ', '\t');

test('the meshes of an FBX file are elements by their names, and its centimetres become metres', async () => {
  const model = await loadFbx(new TextEncoder().encode(file));
  expect(model.elements).toEqual([
    { id: 'Wall', name: 'Wall', type: 'Mesh' },
    { id: 'mesh-1', type: 'Mesh' },
  ]);
  expect(model.objectsByElement.get('Wall')).toHaveLength(2);
  expect(model.root.scale.x).toBe(0.01);
});
