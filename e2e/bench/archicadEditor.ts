import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { startArchicadSimulator } from '../../src/simulators/archicad/startArchicadSimulator';
import { App } from '../driver/App';
import { alternate, type Figure, median } from './figure';

// Unlike the other figures, these are measured on a machine that does nothing else.

/** Maximum time in ms that opening a plan may take, besides reading its file. */
const OPENING_MS = 300;
/** Time in ms below which a response feels immediate. */
const ANSWER_MS = 100;

async function openBuilding(elements?: number) {
  const app = await App.start();
  const { page } = app.person;
  await page.setViewport({ width: 2000, height: 1200 });
  await app.openFolderWith({});
  const project = join(app.machine.home, 'Harbour House', 'House.pln');
  const archicad = await startArchicadSimulator({ project, ...(elements && { elements }) });
  await app.person.press('House.pln', 'treeitem');
  await page.waitForSelector('canvas[aria-label^="Floor plan of"]', { timeout: 120_000 });
  await page.waitForFunction(() => document.body.innerText.includes('Live'), { timeout: 60_000 });
  const end = async () => {
    await archicad.stop();
    await app.end();
  };
  return { app, page, archicad, project, end };
}

/** Returns the time between an action and the appearance of an element. */
function timeTo(page: Page, act: 'click' | 'dblclick' | 'pointerdown', on: string, seen: string) {
  return page.evaluate(
    async (type, name, selector) => {
      const target = [...document.querySelectorAll<HTMLElement>('[role=treeitem], [role=menuitem]')].find(
        ({ textContent }) => textContent.includes(name),
      );
      const start = performance.now();
      if (type === 'click') target?.click();
      else target?.dispatchEvent(new PointerEvent(type, { bubbles: true }));
      while (!document.querySelector(selector)) await new Promise(requestAnimationFrame);
      // The frame that shows the element must be drawn as well.
      await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
      return performance.now() - start;
    },
    act,
    on,
    seen,
  );
}

export const archicadOpening: Figure = {
  name: 'The kept plan of an Archicad house, from the click on its file to its drawing',
  baseline: `reading the plan and ${OPENING_MS} ms`,
  atMost: 1,
  async measure() {
    const { app, page, project, end } = await openBuilding();
    const times = await alternate(
      7,
      async () => {
        await app.person.press('Close House.pln');
        await page.waitForFunction(() => !document.querySelector('canvas'));
        return timeTo(page, 'click', 'House.pln', 'canvas[aria-label^="Floor plan of"]');
      },
      () =>
        page.evaluate(
          async (path, spare) => {
            const start = performance.now();
            const prepared = await dolva.models.preparePlan(path, {});
            if (prepared.status === 'ready') await dolva.fs.readFileBuffer(prepared.path);
            return performance.now() - start + spare;
          },
          project,
          OPENING_MS,
        ),
    );
    await end();
    return times;
  },
};

export const archicadAnswers: Figure = {
  name: 'The slowest of a menu, another story and a typed digit in an Archicad plan of 20,000 elements',
  baseline: 'what feels immediate',
  atMost: 1,
  async measure() {
    const { app, page, archicad, end } = await openBuilding(20_000);
    const { person } = app;
    const wall = [...archicad.house.elements.values()].find(({ type }) => type === 'Wall');
    archicad.act('select', { ids: wall ? [wall.guid] : [] });
    const times = { menus: [] as number[], stories: [] as number[], digits: [] as number[] };
    for (let round = 0; round < 7; round++) {
      times.menus.push(await timeTo(page, 'pointerdown', 'Edit', '[role=menu]'));
      await person.key('Escape');
      for (const name of ['Upper Floor', 'Ground Floor']) {
        times.stories.push(
          await timeTo(page, 'dblclick', name, `canvas[aria-label="Floor plan of ${name}"]`),
        );
      }
      await person.fill('Thickness', '1');
      times.digits.push(
        await page.evaluate(async () => {
          const start = performance.now();
          document.execCommand('insertText', false, '2');
          await new Promise((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
          return performance.now() - start;
        }),
      );
      await person.key('Escape');
    }
    await end();
    return { ours: Math.max(...Object.values(times).map(median)), plain: ANSWER_MS };
  },
};
