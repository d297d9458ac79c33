import type { Page } from 'puppeteer-core';
import { Gallery } from '../driver/Gallery';
import { alternate, type Figure, median } from './figure';

export const modelView: Figure = {
  name: 'A frame of a 3D model of 50,000 elements while it is turned',
  baseline: 'of the same triangles in one mesh',
  atMost: 1.3,
  async measure() {
    const gallery = await Gallery.start();
    const { page } = gallery.person;
    await page.setViewport({ width: 1400, height: 1100 });
    await gallery.show('models/testing/largeModel');
    const ours = () => frameTime(page, 'elements');
    const plain = () => frameTime(page, 'mesh');
    await ours();
    await plain();
    const result = await alternate(3, ours, plain);
    await gallery.end();
    return result;
  },
};

/** Returns the time per frame while the camera moves around the model. */
async function frameTime(page: Page, name: string): Promise<number> {
  const canvas = await page.waitForSelector(`canvas[aria-label="${name}"][data-shown]`, { timeout: 60_000 });
  if (!canvas) throw new Error(`There is no canvas called ${name}.`);
  const { x, y } = await canvas.clickablePoint();
  await page.mouse.move(x, y);
  await page.keyboard.down('Alt');
  await page.mouse.down();
  const times = await canvas.evaluate(
    async (element, from) => {
      const frames: number[] = [];
      let last = await new Promise(requestAnimationFrame);
      for (let frame = 0; frame < 15; frame++) {
        // The id of the mouse pointer is always 1.
        element.dispatchEvent(
          new PointerEvent('pointermove', { pointerId: 1, clientX: from.x + frame * 4, clientY: from.y }),
        );
        const now = await new Promise(requestAnimationFrame);
        frames.push(now - last);
        last = now;
      }
      return frames;
    },
    { x, y },
  );
  await page.mouse.up();
  await page.keyboard.up('Alt');
  return median(times);
}
