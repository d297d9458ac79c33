import { mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { openArchicadHouse } from './driver/openArchicadHouse';
import { openRevitHouse } from './driver/openRevitHouse';
import { sharedApp } from './driver/sharedApp';

/** Time in ms within which an edit would have arrived. */
const EDIT_MS = 1500;

test('a sentence typed into a Revit drawing does not delete the selection, but its shortcut does', async () => {
  const { app, person, revit, plan } = await openRevitHouse({ app: await sharedApp() });
  const door = revit.idOf('D-01');
  await plan.click({ x: 5, y: 8.2 });
  for (const text of ['describe this door', 'open inside']) {
    await person.page.keyboard.type(text, { delay: 80 });
    await person.sees('You are typing in the drawing.');
    await wait(EDIT_MS);
    expect(revit.document.elements.has(door)).toBe(true);
  }
  await person.page.keyboard.type('de', { delay: 80 });
  await app.process.until('the door is deleted', () => !revit.document.elements.has(door));
});

test('clicks that slip or are repeated change nothing in Archicad, and short drags move a wall', async () => {
  const { app, person, archicad, plan } = await openArchicadHouse({ app: await sharedApp() });
  const { mouse } = person.page;
  const walls = () => {
    const found = [...archicad.house.elements.values()].filter(({ type }) => type === 'Wall');
    return JSON.stringify(found.map(({ details }) => details.begCoordinate));
  };
  const before = walls();
  const [x, y] = plan.place({ x: 7, y: 5 });
  const input = await person.page.createCDPSession();
  // The events carry their own times, because a slow machine sends them too late for a quick click.
  const slip = async (pixels: number, ms: number) => {
    const releasedAt = Date.now() / 1000;
    const pressedAt = releasedAt - ms / 1000;
    for (const [type, by, timestamp] of [
      ['mousePressed', 0, pressedAt],
      ['mouseMoved', pixels, pressedAt],
      ['mouseReleased', pixels, releasedAt],
    ] as const) {
      const button = { button: 'left', buttons: 1, clickCount: 1 } as const;
      await input.send('Input.dispatchMouseEvent', { type, x: x + by, y, timestamp, ...button });
    }
  };

  await mouse.click(x, y);
  await slip(7, 0);
  await wait(EDIT_MS);
  expect(walls()).toBe(before);

  for (const by of [0, 2, 4]) await mouse.click(x, y + by);
  await wait(EDIT_MS);
  expect(walls()).toBe(before);
  await person.key('Escape');

  await slip(7, 400);
  await app.process.until('the wall has moved', () => walls() !== before);
});

test('a held Backspace that removes what was typed does not empty the varying IDs of Archicad elements', async () => {
  const { person, archicad } = await openArchicadHouse({ app: await sharedApp() });
  const { page } = person;
  const ids = () => [...archicad.house.elements.values()].map(({ id }) => id).sort();
  const before = ids();
  archicad.act('select', { ids: ['C-01', 'C-02'] });
  await person.sees('All Selected: 2');
  await page.locator('input[aria-label="Element ID"]').click();
  await page.keyboard.type('No');
  // The browser repeats a key that is pressed again without being released.
  for (let times = 0; times < 4; times += 1) await page.keyboard.down('Backspace');
  await page.keyboard.up('Backspace');
  await person.key('Enter');
  await wait(EDIT_MS);
  expect(ids()).toEqual(before);
});

test('files that slip into a neighbouring folder stay, and a moved folder can be moved back', async () => {
  const app = await sharedApp();
  const { person, folder } = app;
  const { mouse, keyboard } = person.page;
  for (const name of ['02 Models', '03 Letters']) mkdirSync(join(folder, name), { recursive: true });
  await app.openFolder(folder);
  const letters = await person.page.waitForSelector('::-p-aria([name="03 Letters"][role="treeitem"])');
  const { x, y } = (await letters?.boundingBox()) ?? { x: 0, y: 0 };
  await mouse.move(x + 40, y + 3);
  await mouse.down();
  await mouse.move(x + 40, y - 5, { steps: 4 });
  await wait(100);
  await mouse.move(x + 40, y - 6);
  await mouse.up();
  await wait(EDIT_MS);
  expect(readdirSync(folder)).toEqual(['02 Models', '03 Letters']);

  await person.drag('03 Letters', '02 Models');
  await person.sees('Moved 03 Letters to 02 Models');
  expect(readdirSync(folder)).toEqual(['02 Models']);
  await person.press('Undo');
  await expect.poll(() => readdirSync(folder)).toEqual(['02 Models', '03 Letters']);

  await person.page.focus('[role=tree]');
  await keyboard.type('03 tyop');
  await person.shortcut('Control', 'Backspace');
  await wait(EDIT_MS);
  expect(readdirSync(folder)).toEqual(['02 Models', '03 Letters']);
});

test('a double-click on Send does not stop the agent, and one on a queued message removes only one', async () => {
  const app = await sharedApp();
  const { person } = app;
  const { page } = person;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  const doubleClick = async (name: string) => {
    const buttons = await page.$$(`::-p-aria([name="${name}"][role="button"])`);
    const { x, y } = (await buttons.at(-1)?.clickablePoint()) ?? { x: 0, y: 0 };
    await page.mouse.click(x, y);
    await wait(150);
    await page.mouse.click(x, y, { clickCount: 2 });
  };
  // In a new chat, the button is disabled until the chat has been created.
  await app.write('list');
  await person.sees(/Worked for/);
  await page.keyboard.type('run sleep 9');
  await doubleClick('Send');
  await person.press('Run command');
  await person.sees('Running command');
  for (const message of ['First', 'Second', 'Third']) await app.write(message);
  await doubleClick('Remove queued message');
  await wait(300);
  const queue = () =>
    page.$$eval('[aria-label="Queued messages"] li', (rows) => rows.map((row) => row.innerText));
  expect((await queue()).map((text) => text.split('\n')[0])).toEqual(['First', 'Second']);
});

test('instructions that were cleared or closed without saving can be restored', async () => {
  const app = await sharedApp();
  const { person } = app;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  await person.shortcut('Control', ',');
  await person.press('Commands');

  await person.press('New command');
  await person.fill('Title', 'Door schedule');
  await person.press('Cancel');
  await person.sees('Closed without saving your changes');
  // The settings open again to show the restored text.
  await person.key('Escape');
  await person.press('Undo');
  await person.hasFocusOn('Door schedule');
  await person.press('Cancel');

  await person.press('Add instructions');
  await person.page.keyboard.type('Use the template of the office.');
  await person.sees('Saved on this computer.');
  await person.press('Clear');
  await person.sees('No instructions yet.');
  await person.press('Done');
  await person.page.locator('[data-sonner-toast]:first-child ::-p-text(Undo)').click();
  await person.sees('Instructions added');
});
