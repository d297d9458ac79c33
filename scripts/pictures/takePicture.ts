import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import sharp from 'sharp';
import { App } from '../../e2e/driver/App';
import { makePdf } from '../../e2e/driver/documents';
import { calls, ScriptedModel, says } from '../../src/service/testing/ScriptedModel';
import { startArchicadSimulator } from '../../src/simulators/archicad/startArchicadSimulator';

const WINDOW = { width: 1360, height: 860, deviceScaleFactor: 2 };
/** Time in ms in which the steps above the answer collapse. */
const COLLAPSED_MS = 1500;

const NARROW_DOORS = `SELECT e.name, p.num AS width FROM entities e
  JOIN props p USING (eid) JOIN prop_keys k USING (kid)
  WHERE e.category = 'Door' AND k.name = 'Width' AND p.num < 0.9 ORDER BY 1`;

/** Takes a picture of the window, with a plan from the simulated Archicad and a question. */
export async function takePicture(folder: string): Promise<void> {
  const model = await ScriptedModel.start();
  const app = await App.start({ env: { DOLVA_MODEL_ADDRESS: model.address, DOLVA_MODEL: 'scripted' } });
  try {
    await openHouse(app);
    await askAboutDoors(app, model);
    const { page } = app.person;
    await page.waitForFunction(() => !document.querySelector('[data-sonner-toast]'));
    mkdirSync(folder, { recursive: true });
    await wait(COLLAPSED_MS);
    const picture = sharp(await page.screenshot()).webp({ quality: 80 });
    writeFileSync(join(folder, 'window.webp'), await picture.toBuffer());
  } finally {
    await app.end();
  }
}

async function openHouse(app: App): Promise<void> {
  const { person, machine } = app;
  await person.page.setViewport(WINDOW);
  await app.openFolderWith({
    'Brief.md': '# Harbour House',
    'Fire safety.pdf': makePdf(['Fire safety']),
    'Site plan.pdf': makePdf(['Site plan']),
  });
  await startArchicadSimulator({ project: join(machine.home, 'Harbour House', 'House.pln') });
  await person.click('House.pln');
  await person.sees('Live');
}

async function askAboutDoors(app: App, model: ScriptedModel): Promise<void> {
  model.will(
    calls(['model_index_status', {}]),
    calls(['model_query', { model: 'House', sql: NARROW_DOORS }]),
    (...by) => {
      const { rows } = JSON.parse(model.requests.at(-1)?.messages.at(-1).content);
      const lines = rows.map(
        ({ name, width }: { name: string; width: number }) => `| ${name} | ${(width * 100).toFixed(1)} cm |`,
      );
      const heading = `These ${rows.length} doors are narrower than 90 cm:\n\n| Door | Width |\n|---|---|`;
      says([heading, ...lines].join('\n'))(...by);
    },
  );
  await app.write('Which doors are narrower than 90 cm?');
  await app.person.press('Index this project’s models');
  await app.person.sees('Worked for');
}
