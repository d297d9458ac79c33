import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { startArchicadSimulator } from '../../src/simulators/archicad/startArchicadSimulator';
import { App } from '../driver/App';
import { ShownPlan } from '../driver/ShownPlan';
import { alternate, type Figure, median } from './figure';

export const archicadDrag: Figure = {
  name: 'A frame while 500 of 20,000 elements are dragged in the Archicad editor',
  baseline: 'while nothing moves',
  // The app and the baseline both wait for the screen, so a higher value means that frames were dropped.
  atMost: 1.1,
  async measure() {
    const app = await App.start();
    const { person } = app;
    await app.openFolderWith({});
    const project = join(app.machine.home, 'Harbour House', 'House.pln');
    const archicad = await startArchicadSimulator({ project, elements: 20_000 });
    await person.press('House.pln', 'treeitem');
    await person.page.waitForSelector('canvas[aria-label^="Floor plan of"]', { timeout: 120_000 });

    const isWall = ({ type, floorIndex }: { type: string; floorIndex: number }) =>
      type === 'Wall' && floorIndex === 0;
    const walls = [...archicad.house.elements.values()].filter(isWall).slice(0, 500);
    archicad.act('select', { ids: walls.map(({ guid }) => guid) });
    await person.page.waitForFunction(() => document.body.innerText.includes('Live'));
    const plan = await ShownPlan.of(app, project);
    const [x, y] = plan.place(walls[0]?.details.begCoordinate as { x: number; y: number });

    const times = await alternate(
      5,
      async () => {
        await person.page.mouse.move(x, y);
        await person.page.mouse.down();
        const time = await frameTime(person.page, { x, y });
        await person.sees('Enter Drag-to Point.');
        await person.key('Escape');
        await person.page.mouse.up();
        return time;
      },
      () => frameTime(person.page, null),
    );
    await archicad.stop();
    await app.end();
    return times;
  },
};

/** Returns the time per frame. If `from` is given, the pointer moves a little with every frame. */
function frameTime(page: Page, from: { readonly x: number; readonly y: number } | null): Promise<number> {
  return page
    .evaluate(async (start) => {
      const canvas = document.querySelector('canvas');
      const frames: number[] = [];
      let last = await new Promise(requestAnimationFrame);
      for (let frame = 0; frame < 120; frame++) {
        if (start) {
          const at = { clientX: start.x + frame, clientY: start.y + 20 * Math.sin(frame / 10) };
          canvas?.dispatchEvent(new PointerEvent('pointermove', { ...at, isPrimary: true }));
        }
        const now = await new Promise(requestAnimationFrame);
        frames.push(now - last);
        last = now;
      }
      return frames;
    }, from)
    .then(median);
}
