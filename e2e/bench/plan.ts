import type { Page } from 'puppeteer-core';
import { Gallery } from '../driver/Gallery';
import { alternate, type Figure, median } from './figure';

export const plan: Figure = {
  name: 'A frame of a plan of 20,000 elements while it is moved and zoomed',
  baseline: 'of an empty canvas',
  // The app and the baseline both wait for the screen, so a higher value means that frames were dropped.
  atMost: 1.1,
  async measure() {
    const gallery = await Gallery.start();
    const { page } = gallery.person;
    await page.setViewport({ width: 1400, height: 1600 });
    await gallery.show('plans/testing/largePlan');
    const ours = () => frameTime(page, 'Floor plan of Ground floor');
    const plain = () => frameTime(page, 'Floor plan');
    await ours();
    const result = await alternate(5, ours, plain);
    await gallery.end();
    return result;
  },
};

/** Returns the time per frame while the plan is panned and zoomed. */
async function frameTime(page: Page, name: string): Promise<number> {
  const canvas = await page.$(`canvas[aria-label="${name}"]`);
  if (!canvas) throw new Error(`There is no canvas called ${name}.`);
  const { x, y } = await canvas.clickablePoint();
  await page.mouse.move(x, y);
  await page.mouse.down();
  const times = await canvas.evaluate(
    async (element, middle) => {
      const frames: number[] = [];
      let last = await new Promise(requestAnimationFrame);
      for (let frame = 0; frame < 120; frame++) {
        const at = {
          clientX: middle.x + 200 * Math.sin(frame / 15),
          clientY: middle.y + 100 * Math.sin(frame / 10),
        };
        element.dispatchEvent(new PointerEvent('pointermove', { ...at, isPrimary: true }));
        if (frame >= 60) {
          element.dispatchEvent(new WheelEvent('wheel', { ...at, deltaY: frame < 90 ? -40 : 40 }));
        }
        const now = await new Promise(requestAnimationFrame);
        frames.push(now - last);
        last = now;
      }
      return frames;
    },
    { x, y },
  );
  await page.mouse.up();
  return median(times);
}
