import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { PNG } from 'pngjs';
import type { BoundingBox, Page } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { ifcOfWalls } from '../src/renderer/models/loading/ifc/testing/ifcOfWalls';
import { callTool } from './driver/callTool';
import { docxOf, makeDocx, makePdf, makePdfWithComments, pdfOf } from './driver/documents';
import { sharedApp } from './driver/sharedApp';

/**
 * Counts dark pixels in a region of a screenshot. The text layer under the drawing of a PDF page exists in any
 * case, so only pixels show whether the page is drawn.
 */
async function inkIn(page: Page, region: BoundingBox | null | undefined): Promise<number> {
  const { x = 0, y = 0, width = 0, height = 0 } = region ?? {};
  const { data, width: line } = PNG.sync.read(Buffer.from(await page.screenshot()));
  let dark = 0;
  for (let row = Math.ceil(y); row < Math.min(y + height, data.length / 4 / line); row += 1) {
    for (let column = Math.ceil(x); column < x + width; column += 1) {
      if ((data[4 * (row * line + column)] ?? 255) < 90) dark += 1;
    }
  }
  return dark;
}

test('text selected in a PDF or Word file is added to the chat with its page number', async () => {
  const app = await sharedApp();
  const { person } = app;
  await app.openFolderWith({
    'plans.pdf': makePdf(['Ground floor', 'First floor', 'Roof']),
    'specification.docx': makeDocx(['Concrete works', 'Timber works']),
  });
  await person.page.keyboard.type('What is on');
  await person.click('plans.pdf');
  await person.press('Next page');
  await person.selectText('First floor');
  await person.press('Add to chat');
  await person.sees('plans.pdf · Page 2');
  // The user can finish the question at once.
  await person.hasFocusOn('What is on');

  await person.click('First floor');
  await person.shortcut('Control', 'KeyA');
  await person.press('Add to chat');
  await person.sees('“Ground floor First floor Roof”');

  await person.click('specification.docx');
  await person.selectText('Timber works');
  await person.press('Add to chat');
  await person.sees('specification.docx · Page 2');
});

test('copying and adding a selection include the PDF pages that are far away', async () => {
  const app = await sharedApp();
  const { person } = app;
  const { page } = person;
  const { keyboard } = page;
  const lines = Array.from({ length: 30 }, (_, index) => `Sheet ${index + 1}.`);
  await app.openFolderWith({ 'plans.pdf': makePdf(lines) });
  await person.click('plans.pdf');
  await person.click('Sheet 1.');
  for (let at = 3; at <= lines.length; at += 3) {
    await page.$eval(`[data-page="${at}"]`, (element) => element.scrollIntoView());
    await person.sees(`Sheet ${at}.`);
  }
  await keyboard.down('Shift');
  await person.click('Sheet 30.');
  await keyboard.up('Shift');
  await person.press('Add to chat');
  await person.sees('plans.pdf · Pages 1–30');
  await person.sees('Sheet 4. Sheet 5.');

  await person.click('Sheet 30.');
  await person.shortcut('Control', 'KeyA', 'KeyC');
  await person.sees('Text of 30 pages copied');
  const origin = new URL(page.url()).origin;
  await page.browserContext().overridePermissions(origin, ['clipboard-read', 'clipboard-write']);
  const copied = await page.evaluate(() => navigator.clipboard.readText());
  expect(copied).toBe(lines.join('\n'));
});

test('the text of a sheet with a unit of its own lies where it is printed, and the agent finds the sheet by its label', async () => {
  const app = await sharedApp();
  const { person } = app;
  const text = 'BT/F1 24 Tf 200 100 Td(Concrete)Tj ET';
  const sheet = pdfOf([
    '<</Type/Catalog/Pages 2 0 R/PageLabels<</Nums[0<</P(A-102)>>]>>>>',
    '<</Type/Pages/Count 1/Kids[4 0 R]>>',
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 200]/UserUnit 3/Resources<</Font<</F1 3 0 R>>>>/Contents 5 0 R>>',
    `<</Length ${text.length}>>stream\n${text}\nendstream\n`,
  ]);
  await app.openFolderWith({ 'sheet.pdf': sheet });
  await person.click('sheet.pdf');
  const printed = await person.page.waitForSelector('.textLayer ::-p-text(Concrete)');
  await expect.poll(async () => inkIn(person.page, await printed?.boundingBox())).toBeGreaterThan(100);
  const shots = [{ view: 'drawing', drawing: 'A-102' }];
  const look = await callTool(app, 'look_at_model', { model: join(app.folder, 'sheet.pdf'), shots });
  expect(look.shots).toMatchObject([{ title: 'Page · A-102 Page 1' }]);
});

test('the comments of a PDF page can be read, also those without a picture', async () => {
  const app = await sharedApp();
  const { page } = app.person;
  await app.openFolderWith({ 'review.pdf': makePdfWithComments() });
  await app.person.click('review.pdf');
  await page.waitForSelector('.dolva-pdf-comment');
  // Some comments begin at the same point, but no mark covers another.
  const names = await page.$$eval('.dolva-pdf-comment', (marks) =>
    marks.flatMap((mark) => {
      mark.scrollIntoView({ block: 'center' });
      const { x, y, width, height } = mark.getBoundingClientRect();
      return mark.contains(document.elementFromPoint(x + width / 2, y + height / 2)) ? [mark.ariaLabel] : [];
    }),
  );
  expect(names).toHaveLength(10);
  expect(names[9]).toBe('Comment by Reviewer 10: Attached file survey.txt\nComment 10');
  await page.hover('.dolva-pdf-comment');
  await app.person.sees('Architect: Agreed');
});

test('a document can be read on with the keyboard after it was opened, after using a tool and after a change', async () => {
  const app = await sharedApp();
  const { person, folder } = app;
  const { page } = person;
  const text = 'One more line\n'.repeat(500);
  await app.openFolderWith({ 'notes.txt': text, 'long.docx': makeDocx(['One', 'Two', 'Three', 'Four']) });
  const scrolledBy = (name: string) =>
    page.$eval(`section[aria-label="${name}"]`, ({ scrollTop }) => Math.round(scrollTop));
  const readsOn = async (name: string) => {
    const before = await scrolledBy(name);
    await person.key('PageDown');
    await expect.poll(() => scrolledBy(name)).toBeGreaterThan(before);
  };

  await person.click('long.docx');
  await page.waitForSelector('[aria-label="Fit to width"]:not(:disabled)');
  await readsOn('long.docx');
  await person.press('Zoom in');
  await readsOn('long.docx');

  await person.click('notes.txt');
  await person.sees('501 lines');
  const notes = join(folder, 'notes.txt');
  const shown = await page.$('section[aria-label="notes.txt"]');
  await shown?.evaluate((area) => area.scrollTo({ top: 3000 }));
  // A script may empty a file long before it writes the new text.
  for (const [written, size] of [
    ['', '0 B'],
    [text, '501 lines'],
  ] as const) {
    writeFileSync(notes, written);
    await person.sees(size);
  }
  await expect.poll(() => scrolledBy('notes.txt')).toBeGreaterThan(2900);
  writeFileSync(notes, 'A new log');
  await person.click('A new log');
  writeFileSync(notes, text);
  await person.sees('501 lines');
  // The user has continued to read at the beginning.
  expect(await scrolledBy('notes.txt')).toBe(0);
  await readsOn('notes.txt');
  await shown?.evaluate((area) => {
    const line = document.createTreeWalker(area, NodeFilter.SHOW_TEXT).nextNode();
    if (line) getSelection()?.setBaseAndExtent(line, 4, line, 8);
  });
  writeFileSync(notes, text.repeat(2));
  await person.sees('1,001 lines');
  // The text was updated in place, so the selection is kept.
  expect(await page.evaluate(() => String(getSelection()))).toBe('more');
  await readsOn('notes.txt');

  await person.press('Close notes.txt');
  await readsOn('long.docx');
});

test('a large PDF shows its first page and then the others', async () => {
  const app = await sharedApp();
  const { person } = app;
  // Ends the text and starts a comment, which takes up space but isn't drawn.
  const filler = `)Tj%${''.padEnd(20 * 2 ** 20)}`;
  await app.openFolderWith({ 'plans.pdf': makePdf(['Ground floor', `First floor${filler}`, 'Roof']) });
  await person.click('plans.pdf');
  await person.sees('Ground floor');
  await person.press('Next page');
  await person.selectText('First floor');
  await person.press('Next page');
  await person.sees('Roof');
});

/**
 * Makes a page and its workers lack a function that Chrome and Edge only have since version 145. Runs in the
 * page, and in each worker before its script.
 */
function becomeOlder() {
  Reflect.deleteProperty(Map.prototype, 'getOrInsertComputed');
  const { Worker } = globalThis;
  globalThis.Worker = class extends Worker {
    constructor(address: URL | string) {
      const script = `
        (${becomeOlder})();
        const early = [];
        const keep = (event) => early.push(event);
        addEventListener('message', keep);
        await import(${JSON.stringify(new URL(address, location.origin))});
        removeEventListener('message', keep);
        for (const { data, ports } of early) dispatchEvent(new MessageEvent('message', { data, ports }));`;
      super(URL.createObjectURL(new Blob([script], { type: 'text/javascript' })), { type: 'module' });
    }
  };
}

test('a PDF opens in older browsers', async () => {
  const app = await sharedApp();
  const { page } = app.person;
  await page.evaluate(becomeOlder);
  // Only large files are read in parts, for which the library uses the missing function as well.
  const filler = `)Tj%${''.padEnd(20 * 2 ** 20)}`;
  await app.openFolderWith({ 'plans.pdf': makePdf(['Ground floor', `First floor${filler}`]) });
  await app.person.click('plans.pdf');
  await app.person.sees('Ground floor');
  const sheet = await page.waitForSelector('[data-page="1"]');
  const place = await sheet?.boundingBox();
  await expect.poll(() => inkIn(page, place)).toBeGreaterThan(100);
});

test('zooming a PDF keeps the point under the pointer in place, and its page is kept while another tab is shown and after a change', async () => {
  const app = await sharedApp();
  const { person } = app;
  await app.openFolderWith({
    'plans.pdf': makePdf(Array.from({ length: 40 }, (_, index) => `Sheet ${index + 1}`)),
    'notes.docx': makeDocx(['Notes']),
  });
  const { page } = person;
  await person.click('plans.pdf');
  await person.sees('1 / 40');
  for (let sheet = 2; sheet <= 30; sheet += 1) await person.press('Next page');
  await person.sees('Sheet 30');
  const placeOfText = () =>
    page.evaluate(() => {
      const text = [...document.querySelectorAll('[data-page="30"] span')].find((span) => span.textContent);
      const { x, y, height } = text?.getBoundingClientRect() ?? new DOMRect();
      return { x, y: y + height / 2 };
    });
  const before = await placeOfText();
  await page.mouse.move(before.x, before.y);
  await page.keyboard.down('Control');
  for (let step = 0; step < 4; step += 1) await page.mouse.wheel({ deltaY: 20 });
  await page.keyboard.up('Control');
  await expect.poll(async () => (await placeOfText()).y - before.y).toBeCloseTo(0, -0.5);

  await person.click('notes.docx');
  await person.sees('Word document');
  await person.click('plans.pdf');
  await person.sees('30 / 40');

  // A new version of the file also opens at this page.
  const plans = join(app.folder, 'plans.pdf');
  writeFileSync(plans, makePdf(Array.from({ length: 35 }, (_, index) => `Plan ${index + 1}`)));
  await person.sees('30 / 35');
  await person.sees('Plan 30');
});

test('zooming out doesn’t enlarge an A0 sheet that fits the view', async () => {
  const app = await sharedApp();
  const { person } = app;
  await app.openFolderWith({ 'site.pdf': makePdf(['Site'], [[3370, 2384]]) });
  await person.click('site.pdf');
  await person.sees(/^1\d%$/m);
  await person.page.mouse.move(500, 400);
  await person.page.keyboard.down('Control');
  await person.page.mouse.wheel({ deltaY: 20 });
  await person.page.keyboard.up('Control');
  await wait(500);
  expect(await person.shown()).toMatch(/^1\d%$/m);
});

test('a document with a small cover and wider pages opens at the cover', async () => {
  const app = await sharedApp();
  const { person } = app;
  const section = (text: string, width: number, height: number) =>
    `<w:p><w:pPr><w:sectPr><w:pgSz w:w="${width}" w:h="${height}"/></w:sectPr></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`;
  await app.openFolderWith({
    'set.pdf': makePdf(
      ['Cover', 'Plan'],
      [
        [595, 842],
        [2384, 1684],
      ],
    ),
    'report.docx': docxOf(`${section('Cover', 11906, 16838)}${section('Table', 23811, 16838)}<w:p/>`),
  });
  const left = (name: string, page: number) =>
    person.page.$eval(`section[aria-label="${name}"] [data-page="${page}"]`, (sheet) => {
      const view = sheet.closest('section[aria-label]')?.getBoundingClientRect();
      return Math.round(sheet.getBoundingClientRect().left - (view?.left ?? 0));
    });
  for (const name of ['set.pdf', 'report.docx']) {
    await person.click(name);
    await expect.poll(() => left(name, 2).catch(() => 0)).toBeLessThan(0);
    // The margin of 16 pixels follows the space that is kept free for a scrollbar.
    expect(Math.abs((await left(name, 1)) - 26)).toBeLessThan(2);
  }
});

test('pages of a PDF are drawn again after scrolling back to them', async () => {
  const app = await sharedApp();
  const { page } = app.person;
  await app.openFolderWith({ 'plans.pdf': makePdf(['Concrete', ...Array(20).fill('')]) });
  await app.person.click('plans.pdf');
  await app.person.sees('1 / 21');
  const sheet = await page.waitForSelector('[data-page="1"]');
  const place = await sheet?.boundingBox();
  const { x = 0, y = 0, width = 0 } = place ?? {};
  const inkOnSheet = () => inkIn(page, place);
  await expect.poll(inkOnSheet).toBeGreaterThan(100);
  const drawn = await inkOnSheet();
  await page.mouse.move(x + width / 2, y + 100);
  await page.mouse.wheel({ deltaY: 3000 });
  await expect.poll(inkOnSheet).toBe(0);
  // A canvas of a worker loses its drawing when it is garbage collected, so this forces a collection.
  for (const worker of page.workers()) await worker.client.send('HeapProfiler.collectGarbage');
  await page.mouse.wheel({ deltaY: -3000 });
  await expect.poll(inkOnSheet).toBe(drawn);
});

test('a wall of an IFC model can be added to the chat, and an updated file keeps the view and the selection', async () => {
  const app = await sharedApp();
  const { person, folder } = app;
  await app.openFolderWith({
    'house.ifc': ifcOfWalls(2, 1),
    'notes.docx': makeDocx(['Notes']),
  });
  await person.click('house.ifc');
  await person.sees('2 meshes');
  // The view has the focus, but F2 still renames the file that was just opened from the explorer.
  await person.key('F2');
  await person.hasFocusOn('house.ifc');
  await person.key('Escape');
  // Moves from the centre of the view, where the windows are, to the wall below them.
  await person.page.focus('canvas[aria-label="3D view"]');
  await person.key('ArrowDown', 'ArrowDown', 'Enter');
  await person.press('Add to request');
  await person.sees('house.ifc · 3D');

  await person.press('Plan');
  await person.click('notes.docx');
  await person.sees('Word document');
  writeFileSync(join(folder, 'house.ifc'), ifcOfWalls(3, 1));
  await person.click('house.ifc');
  await person.sees('3 meshes');
  await person.sees('Floor 0');
  await person.sees('1 element selected');
});

test('damaged files show what is wrong', async () => {
  const app = await sharedApp();
  const { person } = app;
  await app.openFolderWith({
    'empty.pdf': Buffer.alloc(0),
    'cut.docx': makeDocx(['Cut']).subarray(0, 400),
    'cut.ifc': ifcOfWalls(2, 1).slice(0, -400),
    'page.pdf': makePdf(['One', 'Two'])
      .toString('latin1')
      .replace('6 0 obj<</Type/Page', '6 0 obj(damaged)%'),
  });
  await person.click('empty.pdf');
  await person.sees('This PDF file is empty.');
  await person.click('page.pdf');
  await person.sees('This page can’t be read. It is damaged.');
  await person.click('cut.docx');
  await person.sees('This Word file can’t be read. It is damaged or incomplete.');
  await person.sees('Open in default app');
  await person.click('cut.ifc');
  await person.sees('This file is incomplete');
});

test('a remote image is requested only after the user has agreed to load it', async () => {
  const requestedUrls: string[] = [];
  const server = createServer((request, response) => {
    requestedUrls.push(request.url ?? '');
    response.end(PNG.sync.write(new PNG({ width: 8, height: 8 })));
  }).listen(0, '127.0.0.1');
  await new Promise((listening) => server.once('listening', listening));
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  try {
    const app = await sharedApp();
    const { person } = app;
    const address = `http://${host}/secret.png`;
    await app.openFolderWith({ 'notes.md': `Before\n\n![plan](${address})` });
    await person.click('notes.md');
    await person.sees(`Load picture from ${host}`);
    // Other ways to load the image, such as scripts in injected text, must be blocked as well.
    await person.page.evaluate((src) => {
      new Image().src = src;
    }, address);
    await wait(500);
    expect(requestedUrls).toEqual([]);
    await person.press(`Load picture from ${host}`);
    await person.page.waitForFunction(
      () => document.querySelector<HTMLImageElement>('.markdown img')?.naturalWidth,
    );
    expect(requestedUrls).toEqual(['/secret.png']);
  } finally {
    server.close();
  }
});
