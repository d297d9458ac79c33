import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runRhinoWorker } from '../../src/main/rhino/reader/runRhinoWorker';
import { buildWorker } from '../../src/main/workers/testing/buildWorker';
import { largeBuilding } from '../../src/simulators/house/largeBuilding';
import { saveDocumentFile } from '../../src/simulators/rhino/documentFile';
import { seedState } from '../../src/simulators/rhino/seed';
import { alternate, type Figure, timed } from './figure';

/** Number of elements that results in a file of 100 MB. */
const ELEMENTS = 3700;

/** A script that calls only what is necessary to get the geometry. */
const PLAIN = `
  require('rhino3dm')().then(({ File3dm, MeshType, ObjectType }) => {
    const objects = File3dm.fromByteArray(require('node:fs').readFileSync(process.argv[1])).objects();
    for (let at = 0; at < objects.count; at += 1) {
      const body = objects.get(at).geometry();
      if (body.objectType !== ObjectType.Brep) continue;
      const faces = body.faces();
      const edges = body.edges();
      for (let face = 0; face < faces.count; face += 1) {
        faces.get(face).getMesh(MeshType.Any)?.toThreejsBuffers(false);
      }
      for (let place = 0; place < edges.count; place += 1) {
        const edge = edges.get(place);
        if (!edge.isLinear(1e-9) || !edge.pointAtStart || !edge.pointAtEnd) throw new Error('not a house');
      }
    }
    process.exit();
  });`;

function readPlainly(path: string): void {
  const { status } = spawnSync(process.execPath, ['-e', PLAIN, path], { stdio: 'inherit' });
  if (status !== 0) throw new Error('the library could not read the file');
}

export const rhinoFile: Figure = {
  name: 'A 3DM file of 100 MB made ready to be shown',
  baseline: 'the library alone reading it and handing out faces and edges',
  atMost: 1.5,
  measure: async () => {
    const folder = mkdtempSync(join(tmpdir(), 'dolva-bench-'));
    const path = join(folder, 'Large.3dm');
    await saveDocumentFile(path, seedState(largeBuilding(ELEMENTS)));
    const program = await buildWorker(new URL('../../src/main/rhino/reader/rhinoWorker.ts', import.meta.url));
    const model = join(folder, 'model.glb');
    try {
      return await alternate(
        5,
        () => timed(() => runRhinoWorker(path, model, () => {}, undefined, program)),
        () => timed(async () => readPlainly(path)),
      );
    } finally {
      rmSync(folder, { recursive: true });
    }
  },
};
