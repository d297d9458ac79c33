import { spawnSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { ifcOfWalls } from '../../src/renderer/models/loading/ifc/testing/ifcOfWalls';
import { App } from '../driver/App';
import { alternate, type Figure, timed } from './figure';

const ROUNDS = 3;
const STOREYS = 10;
const WALLS = 1000;

/** A script that calls only what is necessary to get the geometry. */
const PLAIN = `
  const { IfcAPI } = require('web-ifc');
  const api = new IfcAPI();
  api.Init().then(() => {
    api.SetLogLevel(6);
    const bytes = require('node:fs').readFileSync(process.argv[1]);
    const model = api.OpenModel(bytes, { COORDINATE_TO_ORIGIN: true });
    let parts = 0;
    api.StreamAllMeshes(model, ({ geometries }) => {
      for (let at = 0; at < geometries.size(); at += 1) {
        const geometry = api.GetGeometry(model, geometries.get(at).geometryExpressID);
        api.GetVertexArray(geometry.GetVertexData(), geometry.GetVertexDataSize());
        api.GetIndexArray(geometry.GetIndexData(), geometry.GetIndexDataSize());
        geometry.delete();
        parts += 1;
      }
    });
    process.exit(parts === ${STOREYS * WALLS} ? 0 : 1);
  });`;

function readPlainly(path: string): void {
  const { status } = spawnSync(process.execPath, ['-e', PLAIN, path], { stdio: 'inherit' });
  if (status !== 0) throw new Error('the library could not read the file');
}

export const ifcFile: Figure = {
  name: 'The first picture of an IFC file of 10,000 elements',
  baseline: 'the library alone reading the file and handing out its geometry',
  atMost: 4,
  async measure() {
    const app = await App.start();
    const { person, machine } = app;
    const names = Array.from({ length: ROUNDS + 1 }, (_, round) => `house-${round}.ifc`);
    // The app caches models that it has shown, so each round needs a new file.
    const file = ifcOfWalls(STOREYS, WALLS);
    await app.openFolderWith(Object.fromEntries(names.map((name) => [name, file])));
    const path = join(machine.folder, 'plain.ifc');
    writeFileSync(path, file);
    const ours = () =>
      timed(async () => {
        const name = names.pop() ?? '';
        await person.click(name);
        await person.page.waitForFunction(
          (title) =>
            document.querySelector('[role=tab][aria-selected=true]')?.textContent?.includes(title) &&
            document.body.innerText.includes('10,000 meshes'),
          { timeout: 300_000 },
          name,
        );
      });
    await ours();
    const result = await alternate(ROUNDS, ours, async () => timed(async () => readPlainly(path)));
    await app.end();
    return result;
  },
};
