import { mkdirSync, writeFileSync } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { App } from '../driver/App';
import { alternate, type Figure, timed } from './figure';

/** Maximum number of files that the explorer lists per folder. */
const FILES = 5000;
const FOLDERS = 4;
const FRAMES = 300;

/** Starts the app with a folder that contains `folders`, each with the given number of files. */
async function openFolders(folders: readonly string[], files: number): Promise<{ app: App; root: string }> {
  const app = await App.start();
  const root = join(app.machine.home, 'Archive');
  for (const folder of folders) {
    mkdirSync(join(root, folder), { recursive: true });
    for (let file = 0; file < files; file += 1) writeFileSync(join(root, folder, `sheet ${file}.pdf`), '');
  }
  await app.openFolder(root);
  return { app, root };
}

export const listing: Figure = {
  name: 'A folder of 20,000 entries listed in the page',
  baseline: 'readdir with stat in Node',
  atMost: 1.5,
  async measure() {
    const { app, root } = await openFolders(['Sheets'], FOLDERS * FILES);
    const folder = join(root, 'Sheets');
    const ours = () =>
      app.person.page.evaluate(async (path) => {
        const start = performance.now();
        const answer = await dolva.explorer.readDir(path);
        if (!answer.ok || answer.entries.length === 0) throw new Error(JSON.stringify(answer));
        return performance.now() - start;
      }, folder);
    const plain = () =>
      timed(async () => Promise.all((await readdir(folder)).map((name) => stat(join(folder, name)))));
    await ours();
    await plain();
    const result = await alternate(7, ours, plain);
    await app.end();
    return result;
  },
};

export const scrolling: Figure = {
  name: 'A frame while the tree scrolls through 20,000 rows in five seconds',
  baseline: 'a plain text of as many lines',
  atMost: 1.2,
  async measure() {
    const folders = Array.from({ length: FOLDERS }, (_, index) => `Building ${index + 1}`);
    const { app } = await openFolders(folders, FILES);
    const { page } = app.person;
    // Opened from the last to the first, because each opened folder moves those below it out of view.
    for (const folder of folders.toReversed()) await app.person.press(folder, 'treeitem');
    await page.waitForFunction(
      (height) => (document.querySelector('[role=tree]')?.scrollHeight ?? 0) > height,
      {},
      FOLDERS * FILES * 24,
    );
    await page.evaluate((lines) => {
      const text = document.createElement('pre');
      text.style.cssText =
        'position: fixed; inset: 80px auto 60px 0; width: 260px; overflow: auto; line-height: 24px';
      text.textContent = Array.from({ length: lines }, (_, line) => `sheet ${line}.pdf`).join('\n');
      text.hidden = true;
      document.body.append(text);
    }, FOLDERS * FILES);

    const frame = (selector: string) =>
      page.evaluate(
        async (wanted, count) => {
          const text = document.querySelector<HTMLElement>('body > pre');
          const list = document.querySelector(wanted);
          if (!text || !list) throw new Error(`There is no ${wanted}.`);
          text.hidden = list !== text;
          const step = (list.scrollHeight - list.clientHeight) / count;
          const nextFrame = () => new Promise<number>(requestAnimationFrame);
          const start = await nextFrame();
          let end = start;
          for (let drawn = 0; drawn < count; drawn += 1) {
            list.scrollTop = drawn * step;
            end = await nextFrame();
          }
          return (end - start) / count;
        },
        selector,
        FRAMES,
      );
    const result = await alternate(
      3,
      () => frame('[role=tree]'),
      () => frame('body > pre'),
    );
    await app.end();
    return result;
  },
};
