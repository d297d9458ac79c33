import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, expect, test } from 'vitest';
import { App } from './driver/App';
import {
  deepList,
  docxOfMillionParagraphs,
  gltfOfRepetitions,
  gltfWithoutData,
  ifcOfSoil,
  pdfOfMillionPages,
  slowSvg,
  svgOfRepetitions,
  wideTable,
  workbookOfSheets,
} from './driver/strangeFiles';

let app: App | undefined;
afterEach(() => app?.end());

test('after a file has frozen the window, its folder opens without this file', async () => {
  app = await App.start();
  await app.openFolderWith({ 'notes.txt': 'Oak beams', 'bomb.txt': 'Tick' });
  await app.person.click('notes.txt');
  await app.person.sees('Oak beams');
  await app.person.click('bomb.txt');
  await app.person.sees('Tick');
  // By now, the open tabs have been saved.
  await wait(1000);
  freeze(app);
  const { machine } = app;
  await app.process.stop('SIGKILL');
  app = await App.start({ machine });
  await app.person.click('Harbour House');
  await app.person.sees('Oak beams');
  expect(await openTabs(app)).toContain('notes.txt');
  expect(await openTabs(app)).not.toContain('bomb.txt');
});

/** Keeps the page busy for ever. */
function freeze({ person }: App): void {
  // The call never resolves.
  void person.page
    .evaluate(() => {
      for (;;);
    })
    .catch(() => {});
}

async function openTabs({ person }: App): Promise<string> {
  const tabs = await person.page.$$eval('[role="tab"]', (found) => found.map((tab) => tab.textContent));
  return tabs.join();
}

const STRANGE: readonly (readonly [name: string, content: string | Uint8Array, message: string])[] = [
  ['million.pdf', pdfOfMillionPages(), 'This PDF file has 1,000,000 pages'],
  ['copies.svg', svgOfRepetitions(), 'repeats its parts so often'],
  ['filters.png', slowSvg(), 'Failed to read image'],
  ['parts.gltf', gltfOfRepetitions(), 'This glTF file has 9,000,000 parts'],
  ['points.gltf', gltfWithoutData(), 'most of its points have no data'],
  ['soil.ifc', ifcOfSoil(), 'written in IFC4X3_RC3, a preliminary version'],
  ['table.md', wideTable(), 'a|a|a|a'],
  ['list.md', deepList(), '    - a'],
  ['sheets.xlsx', workbookOfSheets(), 'Showing first 500 of 50,000 sheets'],
  ['paragraphs.docx', docxOfMillionParagraphs(), 'This Word file is too long'],
  ['links.md', '[a](b)'.repeat(170_000), '[a](b)[a](b)'],
];

test('small files that stand for huge ones don’t block the window', { timeout: 120_000 }, async () => {
  app = await App.start();
  const { person } = app;
  await app.openFolderWith({
    'notes.txt': 'Oak beams',
    ...Object.fromEntries(STRANGE.map(([name, content]) => [name, content])),
  });
  await person.page.evaluate(() => {
    let last = performance.now();
    Object.assign(globalThis, { longestPause: 0 });
    setInterval(() => {
      const now = performance.now();
      const { longestPause } = globalThis as unknown as { longestPause: number };
      Object.assign(globalThis, { longestPause: Math.max(longestPause, now - last) });
      last = now;
    }, 20);
  });
  for (const [name, , message] of STRANGE) {
    await person.click(name);
    await person.sees(message);
  }
  await person.click('notes.txt');
  await person.sees('Oak beams');
  const pause = await person.page.evaluate(
    () => (globalThis as unknown as { longestPause: number }).longestPause,
  );
  // Takes about 100 ms on an ordinary machine.
  const calculation = await person.page.evaluate(() => {
    const start = performance.now();
    let sum = 0;
    for (let number = 0; number < 1e8; number += 1) sum += Math.sqrt(number);
    return sum && performance.now() - start;
  });
  expect(pause).toBeLessThan(Math.max(3000, 30 * calculation));
});
