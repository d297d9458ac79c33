import { mkdirSync, writeFileSync } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { App } from '../driver/App';
import { alternate, type Figure, timed } from './figure';

/** As many as the explorer lists of one folder. */
const FILES = 5000;
const FOLDERS = 4;
const FRAMES = 300;

/** Opens a folder that holds `folders`, each with so many files. */
async function openFolders(folders: readonly string[], files: number): Promise<{ app: App; root: string }> {
  const app = await App.start();
  const root = join(app.machine.home, 'Archive');
  for (const folder of folders) {
    mkdirSync(join(root, folder), { recursive: true });
    for (let file = 0; file < files; file += 1) writeFileSync(join(root, folder, `sheet ${file}.pdf`), '');
  }
  await app.signIn();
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
  baseline: 'a frame of the same page at rest',
  atMost: 1.1,
  async measure() {
    const folders = Array.from({ length: FOLDERS }, (_, index) => `Building ${index + 1}`);
    const { app } = await openFolders(folders, FILES);
    const { page } = app.person;
    // From below, as each pushes those under it out of view.
    for (const folder of folders.toReversed()) await app.person.press(folder, 'treeitem');
    await page.waitForFunction(
      (height) => (document.querySelector('[role=tree]')?.scrollHeight ?? 0) > height,
      {},
      FOLDERS * FILES * 24,
    );
    const frames = (scrolls: boolean) =>
      page.evaluate(
        async (count, moves) => {
          const tree = document.querySelector('[role=tree]');
          if (!tree) throw new Error('There is no tree.');
          tree.scrollTop = 0;
          const step = moves ? (tree.scrollHeight - tree.clientHeight) / count : 0;
          const nextFrame = () => new Promise<number>(requestAnimationFrame);
          const start = await nextFrame();
          let end = start;
          for (let frame = 0; frame < count; frame += 1) {
            tree.scrollTop += step;
            end = await nextFrame();
          }
          return (end - start) / count;
        },
        FRAMES,
        scrolls,
      );
    const result = await alternate(
      3,
      () => frames(true),
      () => frames(false),
    );
    await app.end();
    return result;
  },
};
