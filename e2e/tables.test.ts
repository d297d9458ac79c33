import { readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { buildStoredZip } from '../src/main/files/blank/storedZip';
import { makeWorkbook } from './driver/documents';
import { sharedApp } from './driver/sharedApp';

test('tables, texts, images and archives open in tabs, and selected text is added to the chat', async () => {
  const app = await sharedApp();
  const { person } = app;
  await app.openFolderWith({
    'doors.csv': 'Door,Width,Material\nD-01,900,Oak\nD-02,1010,Glass\nD-03,885,Steel\n',
    'areas.xlsx': makeWorkbook({
      Cover: [['Harbour House']],
      'Plot 2': [
        ['Flat', 'Area'],
        ['Flat 1', 54.5],
        ['Flat 2', 71],
        ['Flat 3', 68],
      ],
    }),
    'report.md': '# Report\n\nIn short.\n\n## Stairs\n\nThey are too steep.\n',
    'notes.txt': 'Call the client.',
    'survey.xyz': '12.5 7.25 3.0\n',
    'plans.zip': buildStoredZip([{ name: 'plans/A-101.pdf', data: 'x'.repeat(5000) }]),
    'site.png': readFileSync(resolve(import.meta.dirname, '../src/renderer/public/icon.png')),
    'broken.xlsx': 'PK\u0003\u0004 and then nothing',
  });

  await person.click('doors.csv');
  await person.selectText('D-02', '1010');
  await person.press('Add to chat');
  await person.sees('doors.csv · Row 2 · Door–Width');

  await person.click('areas.xlsx');
  await person.press('Plot 2');
  await person.selectText('Flat 1', 'Flat 2');
  await person.press('Add to chat');
  await person.sees("areas.xlsx · 'Plot 2'!A2:A3");

  await person.click('report.md');
  await person.selectText('They are too steep.');
  await person.press('Add to chat');
  await person.sees('report.md · Section “Stairs”');

  for (const [name, shown] of [
    ['notes.txt', 'Call the client.'],
    ['survey.xyz', '12.5 7.25 3.0'],
    ['plans.zip', 'plans/A-101.pdf'],
    ['site.png', '256 × 256 px'],
    ['broken.xlsx', 'Open in default app'],
  ] as const) {
    await person.click(name);
    await person.sees(shown);
  }
  // The first tabs are out of view by now, and the mouse wheel brings them back.
  const strip = '[role=tablist][aria-label=Documents]';
  const scrolled = () => person.page.$eval(strip, ({ scrollLeft }) => scrollLeft);
  expect(await scrolled()).toBeGreaterThan(0);
  await person.page.hover(strip);
  await person.page.mouse.wheel({ deltaY: -2000 });
  await expect.poll(scrolled).toBe(0);

  // The tab opens again with the sheet that was shown last.
  await person.click('areas.xlsx');
  await person.sees('Flat 3');
  // The sheet is also shown after a change, wherever it is in the workbook then.
  const changed = makeWorkbook({ Cover: [['Harbour House']], 'Plot 1': [['Sold']], 'Plot 2': [['Flat 4']] });
  writeFileSync(join(app.folder, 'areas.xlsx'), changed);
  await person.sees('Flat 4');
});

test('cells are selected, marked and copied as in a spreadsheet', async () => {
  const app = await sharedApp();
  const { person } = app;
  const { page } = person;
  await app.openFolderWith({
    'doors.csv': 'Door,Width,Price,Material\nD-01,900,410,Oak\nD-02,1010,,Glass\nD-03,885,395,Steel\n',
  });
  await person.click('doors.csv');
  await person.sees('D-01');
  const copied = async () => {
    await person.shortcut('Control', 'KeyC');
    return page.evaluate(() => navigator.clipboard.readText());
  };
  const marked = () =>
    page.$$eval('td', (cells) =>
      cells
        .filter((cell) => !/, 0\)$|transparent/.test(getComputedStyle(cell).backgroundColor))
        .map(({ textContent }) => textContent),
    );
  await person.selectText('410', '395');
  expect(await copied()).toBe('410\n\n395');
  expect(await marked()).toEqual(['410', '', '395']);
  // This drag begins in a cell that is still selected, and goes up and to the left.
  await person.selectText('395', '1010');
  expect(await copied()).toBe('1010\t\n885\t395');
  await page.locator('::-p-text(Steel)').click({ count: 3 });
  expect(await copied()).toBe('Steel');
  expect(await marked()).toEqual([]);
});

test("a table with a million rows doesn't block the page, and is copied as it is in the file", async () => {
  const rows = Array.from({ length: 1_000_000 }, (_, at) => `${at + 1},Wall ${at + 1},"Concrete, C30"`);
  const app = await sharedApp();
  const { person } = app;
  await app.openFolderWith({ 'walls.csv': `No,Name,Material\n${rows.join('\n')}` });
  const { page } = person;
  await page.evaluate(() => {
    const watched = Object.assign(window, { longest: 0 });
    new PerformanceObserver((list) => {
      watched.longest = Math.max(watched.longest, ...list.getEntries().map(({ duration }) => duration));
    }).observe({ type: 'longtask' });
  });
  const start = Date.now();
  await person.click('walls.csv');
  await person.sees('rows 1–500 of 1,000,000');
  const longest = await page.evaluate(() => (window as unknown as { longest: number }).longest);
  // Absolute times depend on the machine, so the limit is relative.
  expect(longest).toBeLessThan((Date.now() - start) / 4);

  const copied = () =>
    page.evaluate(() => {
      const clipboardData = new DataTransfer();
      document.activeElement?.dispatchEvent(new ClipboardEvent('copy', { clipboardData, bubbles: true }));
      const lines = clipboardData.getData('text/plain').split('\n');
      return [lines.length, lines[0], lines.at(-1)];
    });
  await person.press('Next page');
  // The start of the selection is scrolled out of view before the selection ends.
  await person.click('Wall 501');
  await person.key('End');
  await page.keyboard.down('Shift');
  await person.click('Wall 1000');
  await page.keyboard.up('Shift');
  const last = '1000\tWall 1000\tConcrete, C30';
  expect(await copied()).toEqual([500, 'Wall 501', 'Wall 1000']);
  await person.sees('Add to chat');

  await person.click('Wall 1000');
  await person.shortcut('Control', 'KeyA');
  expect(await copied()).toEqual([501, 'No\tName\tMaterial', last]);
  await person.sees('Copied rows 501–1,000 of 1,000,000. The other pages are not included.');
});

test('a table of several pages is copied whole', async () => {
  const rows = Array.from({ length: 812 }, (_, at) => `D-${at + 1},"Oak\nwhite"`);
  const app = await sharedApp();
  const { page } = app.person;
  await app.openFolderWith({ 'doors.csv': `Door,Material\n${rows.join('\n')}` });
  await app.person.press('doors.csv', 'treeitem');
  await app.person.click('D-1');
  await app.person.shortcut('Control', 'KeyA', 'KeyC');
  const copied = () => page.evaluate(() => navigator.clipboard.readText());
  await expect.poll(copied).toMatch(/^Door\tMaterial\nD-1\t"Oak\nwhite"\n[\s\S]*\nD-812\t"Oak\nwhite"$/);
});

test('a title above a table is shown whole, and makes its column no wider', async () => {
  const app = await sharedApp();
  const { person } = app;
  const prices = Array.from({ length: 40 }, () => 410);
  const rows = [['Doors of the harbour house, January'], ['No', 'Material', 'Price'], [1, 'Oak', ...prices]];
  await app.openFolderWith({ 'doors.xlsx': makeWorkbook({ Doors: rows }) });
  await person.click('doors.xlsx');
  await person.sees('Oak');
  const cells = await person.page.$$eval('td', (all) =>
    all
      .filter(({ textContent }) => /^(Doors|Oak)/.test(textContent))
      .map(({ scrollWidth, clientWidth, offsetLeft }) => [scrollWidth <= clientWidth, offsetLeft < 100]),
  );
  expect(cells).toEqual([
    [true, true],
    [true, true],
  ]);
  const canSelectEnd = await person.page.$eval('td', (title) => {
    const text = document.createRange();
    text.selectNodeContents(title);
    const { right, bottom } = text.getBoundingClientRect();
    return document.elementFromPoint(right - 4, bottom - 4) === title;
  });
  expect(canSelectEnd).toBe(true);
  // The title is still in view when its own column no longer is.
  await person.page.$eval('table', ({ parentElement }) => parentElement?.scrollTo(200, 0));
  await person.page.waitForSelector('td[data-c="15"]');
  expect(await person.shown()).toContain('Doors of the harbour house');
});
