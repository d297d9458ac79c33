import type { Page } from 'puppeteer-core';
import { Gallery } from '../driver/Gallery';
import { alternate, type Figure } from './figure';

/** Older messages are added gradually, so many frames pass until all of them are loaded. */
const FRAMES = 120;
const THREAD = '[aria-label=Conversation]';
const TEXT = 'body > pre';

export const chatScrolling: Figure = {
  name: 'Layout and paint of a frame while one scrolls in a chat of 500 messages that are still coming in',
  baseline: 'of a plain text of 20,000 lines',
  atMost: 1,
  async measure() {
    const gallery = await Gallery.start();
    const { page } = gallery.person;
    await page.evaluate(() => {
      const text = document.createElement('pre');
      text.style.cssText = 'position: fixed; inset: 0 0 auto; height: 800px; overflow: auto';
      text.textContent = 'A line of a long text\n'.repeat(20_000);
      text.hidden = true;
      document.body.append(text);
    });
    const ours = async () => {
      await gallery.show('kit/dialogs');
      await gallery.show('chat/view/gallery/longChat');
      await gallery.person.press('Open the chat');
      await page.waitForSelector(THREAD);
      return drawingTime(page, THREAD);
    };
    const plain = async () => {
      await gallery.show('kit/dialogs');
      await page.$eval(TEXT, (text) => text.removeAttribute('hidden'));
      const time = await drawingTime(page, TEXT);
      await page.$eval(TEXT, (text) => text.setAttribute('hidden', ''));
      return time;
    };
    const result = await alternate(3, ours, plain);
    await gallery.end();
    return result;
  },
};

/** Returns the time in ms that the browser needs per frame, without the time for scripts. */
async function drawingTime(page: Page, selector: string): Promise<number> {
  // The browser looks for the element under the pointer after every frame.
  await page.hover(selector);
  const drawn = async () => {
    const { TaskDuration = 0, ScriptDuration = 0 } = await page.metrics();
    return 1000 * (TaskDuration - ScriptDuration);
  };
  const before = await drawn();
  await page.$eval(
    selector,
    async (list, frames) => {
      for (let frame = 0; frame < frames; frame += 1) {
        list.scrollTop += frame % 40 < 20 ? -100 : 100;
        await new Promise(requestAnimationFrame);
      }
    },
    FRAMES,
  );
  return ((await drawn()) - before) / FRAMES;
}
