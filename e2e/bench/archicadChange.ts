import { join } from 'node:path';
import type { ElementHandle } from 'puppeteer-core';
import { officialCall, tapirCall } from '../../src/main/archicad/bridge';
import { officialCommands } from '../../src/simulators/archicad/commands/all';
import { startArchicadSimulator } from '../../src/simulators/archicad/startArchicadSimulator';
import { recordOf } from '../../src/simulators/archicad/values';
import { App } from '../driver/App';
import { ShownPlan } from '../driver/ShownPlan';
import { alternate, type Figure, timed } from './figure';

// Like the figures of the Archicad editor, this one is measured on a machine that does nothing else.

const ELEMENTS = 10_000;
/**
 * Time in ms for which Archicad's changes are collected. Changes that follow each other are read together.
 */
const STATED_WAIT_MS = 700;
const ALLOWED_MS = 200;
/** Commands with which any app on the machine may look for its projects at any time. */
const LOOKS = ['GetProductInfo', 'GetProjectInfo'];

export const archicadChange: Figure = {
  name: 'A change in an Archicad project of 10,000 elements drawn in its tab',
  baseline: `its stated wait, Archicad's bare answers and ${ALLOWED_MS} ms`,
  atMost: 1,
  async measure() {
    const app = await App.start();
    const { page } = app.person;
    await app.openFolderWith({});
    const project = join(app.machine.home, 'Harbour House', 'House.pln');
    const archicad = await startArchicadSimulator({ project, elements: ELEMENTS });
    await app.person.press('House.pln', 'treeitem');
    const canvas = await page.waitForSelector('canvas[aria-label^="Floor plan of"]', { timeout: 120_000 });
    await page.waitForFunction(() => document.body.innerText.includes('Live'), { timeout: 60_000 });
    const wall = [...archicad.house.elements.values()].find(
      ({ type, floorIndex }) => type === 'Wall' && floorIndex === 0,
    );
    if (!canvas || !wall) throw new Error('no wall is shown');
    const plan = await ShownPlan.of(app, project);
    const at = plan.place(wall.details.begCoordinate as { x: number; y: number });

    let requests: typeof archicad.requests = [];
    let step = 5;
    const change = async () => {
      const before = await pictureAfter(canvas, at, null);
      const first = archicad.requests.length;
      step = -step;
      const time = await timed(async () => {
        archicad.act('move', { ids: [wall.guid], by: [step, step] });
        await pictureAfter(canvas, at, before);
      });
      requests = archicad.requests.slice(first).filter(({ command }) => !LOOKS.includes(command));
      return time;
    };
    await change();
    const times = await alternate(7, change, async () => {
      const answers = await timed(async () => {
        for (const { command, parameters } of requests) {
          const call = officialCommands.has(command) ? officialCall : tapirCall;
          await call(archicad.port, command, recordOf(parameters));
        }
      });
      return STATED_WAIT_MS + ALLOWED_MS + answers;
    });
    await archicad.stop();
    await app.end();
    return times;
  },
};

/** Returns the pixels around a position in the window, as soon as they differ from `before`. */
function pictureAfter(
  canvas: ElementHandle<HTMLCanvasElement>,
  at: readonly [x: number, y: number],
  before: string | null,
): Promise<string> {
  return canvas.evaluate(
    async (element, [x, y], last) => {
      const { left, top, width } = element.getBoundingClientRect();
      const scale = element.width / width;
      for (;;) {
        await new Promise(requestAnimationFrame);
        const corner = [(x - left) * scale - 8, (y - top) * scale - 8] as const;
        const picture = String(element.getContext('2d')?.getImageData(...corner, 16, 16).data);
        if (picture !== last) return picture;
      }
    },
    at,
    before,
  );
}
