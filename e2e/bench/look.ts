import type { Page } from 'puppeteer-core';
import { Gallery } from '../driver/Gallery';
import { alternate, type Figure } from './figure';

export const look: Figure = {
  name: 'Six pictures of a model for the agent',
  baseline: 'the same from the 3D library alone',
  atMost: 2,
  async measure() {
    const gallery = await Gallery.start();
    await gallery.show('look/testing/sixShots');
    const ours = () => timeOf(gallery.person.page, 'Look');
    const plain = () => timeOf(gallery.person.page, 'Draw plainly');
    // The first call of each also prepares its tools.
    await ours();
    await plain();
    const result = await alternate(7, ours, plain);
    await gallery.end();
    return result;
  },
};

async function timeOf(page: Page, name: string): Promise<number> {
  await page.locator(`::-p-aria([name="${name}"][role="button"])`).click();
  const shown = await page.waitForSelector(`[data-pictures="${name}"][data-took]`);
  return Number(await shown?.evaluate((element) => element.getAttribute('data-took')));
}
