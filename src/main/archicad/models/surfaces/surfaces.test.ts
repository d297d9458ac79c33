import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { SurfacesFile } from '../../../../shared/cad/archicad/surfaces';
import { startArchicadSimulator } from '../../../../simulators/archicad/startArchicadSimulator';
import { temporaryFolder } from '../../../agent/testing/temporaryFolder';
import { tapirCall } from '../../bridge';
import { answerAsArchicad, done, refused } from '../../testing/answerAsArchicad';
import { testFacts } from '../../testing/facts';
import { createArchicadSurfaces } from './surfaces';

const surfacesFileIn = (folder: string): SurfacesFile =>
  JSON.parse(readFileSync(join(folder, 'surfaces.json'), 'utf8'));

test('reads the surfaces of an open project with their images, and its painted faces', async () => {
  const simulator = await startArchicadSimulator({ port: 0 });
  try {
    const folder = temporaryFolder();
    const ifcFilePath = join(folder, 'model.ifc');
    const { port, house } = simulator;
    await tapirCall(port, 'IFCFileOperation', { method: 'save', ifcFilePath, fileType: 'ifc' });
    const link = createArchicadSurfaces(testFacts({ home: folder }));
    const source = await link.readSurfaceSource(port, ifcFilePath);
    await link.writeSurfaces(folder, source, () => {});

    const { surfaces, objects, faces = [] } = surfacesFileIn(folder);
    const textureOf = (name: string) => surfaces.find((surface) => surface.name === name)?.texture;
    expect(surfaces.find(({ name }) => name === 'Glass')).toEqual({
      name: 'Glass',
      color: [0.7, 0.85, 0.9],
      transparency: 0.7,
    });
    expect(textureOf('Brick')).toMatchObject({ file: 'textures/brick wall.png', xSize: 0.5, alpha: 'none' });
    expect(textureOf('Clay Tiles')?.rotation).toBeCloseTo(Math.PI / 2);
    expect([textureOf('Leaves')?.alpha, textureOf('Textile')?.alpha]).toEqual(['transparency', 'color']);
    for (const { texture } of surfaces) {
      if (texture?.file) expect(existsSync(join(folder, texture.file))).toBe(true);
    }
    expect(objects).toBeUndefined();

    // An outer wall along the x axis, whose brick face points south.
    const brick = surfaces.findIndex(({ name }) => name === 'Brick');
    const wall = faces.find(({ planes }) =>
      planes.some(([surface, x, y]) => surface === brick && x === 0 && y === -1),
    );
    expect(house.elements.get(wall?.guid ?? '')?.type).toBe('Wall');
    expect(wall?.planes.filter(([surface]) => surface === brick)).toEqual([
      [brick, 0, -1, 0, expect.closeTo(-(wall?.box[1] ?? 0))],
    ]);
  } finally {
    await simulator.stop();
  }
});

const square = (surfaceId: string, z = 0) => ({
  vertices: [0, 1, 2, 3].map((at) => ({ x: at === 1 || at === 2 ? 2 : 0, y: at > 1 ? 2 : 0, z })),
  polygons: [{ surfaceId, vertexIds: [0, 1, 2, 3] }],
});

const BRICK = 'A1B2C3D4-0000-4000-A000-000000000001';

test('omits data that Archicad refuses to return, and keeps the rest', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const walls = Array.from({ length: 250 }, (_, at) => ({ elementId: { guid: `WALL-${at}` } }));
  let batches = 0;
  const port = await answerAsArchicad((command, parameters) => {
    switch (command) {
      case 'GetAttributesByType':
        return done({ attributes: [{ attributeId: { guid: BRICK }, name: 'Brick' }] });
      case 'GetSurfaces':
        return done({
          surfaces: [{ surface: { name: 'Brick', transparency: 400 } }, { error: { code: 1 } }],
        });
      case 'GetElementsByType':
        return JSON.stringify(parameters).includes('Wall') ? done({ elements: walls }) : refused(1);
      case 'Get3DGeometryOfElements':
        batches += 1;
        if (batches === 2) return done({ error: { code: 1, message: 'Too much' } });
        return done({ geometries3D: Array(100).fill({ bodies: [square(BRICK, 3), square('A-2', 4)] }) });
      default:
        return refused(1);
    }
  });
  const link = createArchicadSurfaces(testFacts());
  const source = await link.readSurfaceSource(port, '/gone.ifc');
  expect(source).toMatchObject({
    surfaces: [{ name: 'Brick', color: [0, 0, 0], transparency: 1 }],
    libraries: [],
    converter: null,
    used: null,
    objects: [],
  });
  expect(source.faces).toHaveLength(150);
  expect(source.faces[0]).toEqual({
    guid: 'WALL-0',
    box: [0, 0, 3, 2, 2, 4],
    planes: [{ surface: 'Brick', normal: [0, 0, 1], offset: 3 }],
  });
  expect(warn.mock.calls.map(([text]) => text)).toEqual([
    '[archicad] IFC styles not read',
    '[archicad] painted faces not read',
  ]);
  await expect(link.readSurfaceSource(await answerAsArchicad(() => refused(1)), '')).rejects.toThrow(
    'GetAttributesByType: Archicad refused the command',
  );
});
