import { spawnSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { ifcOfWalls } from '../../src/renderer/models/loading/ifc/testing/ifcOfWalls';
import { App } from '../driver/App';
import { alternate, type Figure, timed } from './figure';

const ROUNDS = 3;
const STOREYS = 10;

/** A script that calls only what is necessary to get the geometry. */
const PLAIN = `
  const { IfcAPI } = require('web-ifc');
  const api = new IfcAPI();
  api.Init().then(() => {
    api.SetLogLevel(6);
    const bytes = require('node:fs').readFileSync(process.argv[1]);
    const model = api.OpenModel(bytes);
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
    process.exit(parts === Number(process.argv[2]) ? 0 : 1);
  });`;

function readPlainly(path: string, parts: number): void {
  const { status } = spawnSync(process.execPath, ['-e', PLAIN, path, String(parts)], { stdio: 'inherit' });
  if (status !== 0) throw new Error('the library could not read the file');
}

const BASELINE = 'the library alone reading the file and handing out its geometry';

export const ifcFile: Figure = {
  name: 'The whole of an IFC file of 10,000 elements',
  baseline: BASELINE,
  atMost: 2,
  measure: () => measureFile(1000, sees('10,000 meshes')),
};

export const ifcPreview: Figure = {
  name: 'The first picture of an IFC file of 20,000 elements',
  baseline: BASELINE,
  // Without a preview, this would be the time of the whole file, which is about that of the library.
  atMost: 0.6,
  measure: () => measureFile(2000, seesPreview),
};

type Wait = (page: Page) => Promise<unknown>;

const PATIENCE = { timeout: 300_000 };

const sees =
  (text: string): Wait =>
  (page) =>
    page.waitForFunction((wanted) => document.body.innerText.includes(wanted), PATIENCE, text);

/** The progress moves from the middle of the view to its corner when the preview appears. */
const seesPreview: Wait = (page) =>
  page.waitForFunction(
    () =>
      Array.from(document.querySelectorAll('p')).some(
        (text) =>
          text.textContent?.startsWith('Loading model') &&
          text.getBoundingClientRect().bottom < innerHeight / 4,
      ),
    PATIENCE,
  );

/** Waits until the view has drawn what the text announces. */
const draws: Wait = (page) =>
  page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))));

async function measureFile(wallsPerStorey: number, isShown: Wait) {
  const app = await App.start();
  const { person, machine } = app;
  const names = Array.from({ length: ROUNDS + 1 }, (_, round) => `house-${round}.ifc`);
  // The app caches models that it has shown, so each round needs a new file.
  const file = ifcOfWalls(STOREYS, wallsPerStorey);
  await app.openFolderWith(Object.fromEntries(names.map((name) => [name, file])));
  const path = join(machine.folder, 'plain.ifc');
  writeFileSync(path, file);
  const ours = async () => {
    const name = names.pop() ?? '';
    const time = await timed(async () => {
      await person.click(name);
      await person.page.waitForFunction(
        (title) => document.querySelector('[role=tab][aria-selected=true]')?.textContent?.includes(title),
        PATIENCE,
        name,
      );
      await isShown(person.page);
      await draws(person.page);
    });
    // The rest of the file would slow down the baseline.
    await sees(`${(STOREYS * wallsPerStorey).toLocaleString('en')} meshes`)(person.page);
    return time;
  };
  await ours();
  const parts = STOREYS * wallsPerStorey;
  const result = await alternate(ROUNDS, ours, async () => timed(async () => readPlainly(path, parts)));
  await app.end();
  return result;
}
