import { renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { App } from './driver/App';

let app: App;
beforeEach(async () => {
  app = await App.start();
  await app.openFolderWith({ 'wood.txt': 'oak\npine\n' });
});
afterEach(() => app?.end());

const BOX = '[data-composer] [role=textbox]';

const control = (key: 'a' | 'r' | 'w' | 'z') => app.person.shortcut('Control', key);

/** Returns the text of the visible message box, including the names of its chips. */
const written = () =>
  app.person.page.$$eval(BOX, (boxes) =>
    boxes
      .filter((box) => !box.closest('[inert]'))
      .map((box) => box.textContent)
      .join(),
  );

test('unsent messages are kept after leaving the project, reloading the page and a crash', async () => {
  const { machine } = app;
  const { page } = app.person;
  await page.keyboard.type('/fnd');
  await app.person.key('Enter');
  await page.keyboard.type('prices of oak');
  const wholeMessage = /Find a text.*prices of oak/;
  expect(await written()).toMatch(wholeMessage);

  await app.person.press('Back to projects');
  await app.person.click('Harbour House');
  await expect.poll(written).toMatch(wholeMessage);

  // These keys would reload or close the page in a browser.
  await app.person.key('F5');
  await control('r');
  expect(await written()).toMatch(wholeMessage);
  await page.reload();
  await app.person.click('Harbour House');
  await expect.poll(written).toMatch(wholeMessage);

  await page.locator(BOX).click();
  await control('a');
  await app.person.key('Backspace');
  await app.write('run sleep 60');
  await app.person.press('Run command');
  await app.person.sees('Running command');
  await app.write('list');
  await app.person.sees('Steer');
  await page.keyboard.type('and then');
  // Typed text is saved after a short pause.
  await wait(500);
  await app.process.stop('SIGKILL');
  app = await App.start({ machine });
  await app.person.click('Harbour House');
  await app.person.sees('Send now');
  await expect.poll(written).toBe('and then');
});

test('messages of a window that is closed wait for the user in another window, also after a restart', async () => {
  const { machine, person } = app;
  await app.write('run until [ -e done.txt ]; do sleep 0.1; done');
  await person.press('Run command');
  await person.sees('Running command');
  const other = await app.openSecondWindow();
  await other.click('Harbour House');
  await other.sees('Running command');
  await other.page.locator(BOX).click();
  await other.page.keyboard.type('list');
  await other.key('Enter');
  await other.sees('Steer');
  await other.page.keyboard.type('An unsent thought');
  await other.page.close({ runBeforeUnload: true });
  await person.page.bringToFront();
  await expect.poll(written).toBe('An unsent thought');
  writeFileSync(join(app.folder, 'done.txt'), '');
  await person.sees('is done');
  await person.sees('Send now');
  expect(await person.shown()).not.toContain('Harbour House contains');

  await app.quit();
  app = await App.start({ machine });
  await app.person.click('Harbour House');
  await expect.poll(written).toBe('An unsent thought');
  await app.person.press('Send now');
  await app.person.sees('Harbour House contains');
});

test('a message is kept if the app quits while the page is busy', async () => {
  const { machine } = app;
  const { page } = app.person;
  await page.keyboard.sendCharacter('An unsent thought');
  await page.evaluate(() => {
    setTimeout(() => {
      const end = Date.now() + 1500;
      while (Date.now() < end) Math.random();
    });
  });
  await app.quit();
  app = await App.start({ machine });
  await app.person.click('Harbour House');
  await expect.poll(written).toBe('An unsent thought');
});

test('an unfinished answer moves to the message field if its run ended with the app', async () => {
  const { machine } = app;
  await app.write('ask me something');
  await app.person.fill('Your answer', 'An unsent thought');
  // A chat that had come to the front just before a crash isn't opened again.
  await wait(5000);
  await app.process.stop('SIGKILL');
  app = await App.start({ machine });
  await app.person.click('Harbour House');
  await expect.poll(written, { timeout: 10_000 }).toBe('An unsent thought');
});

test('a renamed project folder keeps its chats, its tabs and the unsent message', async () => {
  const { machine } = app;
  await app.write('list');
  await app.person.sees(/Worked for/);
  await app.person.click('wood.txt');
  await app.person.sees('pine');
  await app.person.page.locator(BOX).click();
  await app.person.page.keyboard.type('An unsent thought');
  await app.person.press('Back to projects');
  await app.quit();
  const renamed = join(machine.home, 'Bath House');
  renameSync(join(machine.home, 'Harbour House'), renamed);

  app = await App.start({ machine });
  await app.person.press('Locate Harbour House');
  await app.person.fill('Path', renamed);
  await app.person.key('Enter');
  await app.person.press('Open');
  await app.person.sees(/Worked for/);
  await app.person.sees('pine');
  await expect.poll(written).toBe('An unsent thought');
});

test('Ctrl+W closes the focused tab, and Undo restores its unsent message', async () => {
  const { person } = app;
  await person.click('wood.txt');
  await person.sees('pine');
  await app.person.page.locator(BOX).click();
  await person.page.keyboard.type('An unsent thought');
  await control('w');
  await expect.poll(written).toBe('');
  await person.press('Undo');
  await expect.poll(written).toBe('An unsent thought');

  await person.click('pine');
  await control('w');
  await person.sees('Open a file from the explorer');
  await control('w');
  expect(await written()).toBe('An unsent thought');
});

test('Undo in the explorer or another field doesn’t bring back a discarded message', async () => {
  const { person } = app;
  const { page } = person;
  await page.locator(BOX).click();
  await page.keyboard.type('Delete the old stairs');
  await control('a');
  await person.key('Delete');
  await expect.poll(written).toBe('');

  await page.focus('[role=tree][aria-label="Project files"]');
  await control('z');
  expect(await written()).toBe('');
  await person.press('wood.txt', 'treeitem');
  await page.focus('[role=tree][aria-label="Project files"]');
  await person.key('F2');
  await person.hasFocusOn('wood.txt');
  await control('z');
  expect(await written()).toBe('');
  await person.hasFocusOn('wood.txt');
  await page.keyboard.type('x');
  await control('z');
  await person.hasFocusOn('wood.txt');
  await person.key('Escape');

  await page.locator(BOX).click();
  await control('z');
  await expect.poll(written).toBe('Delete the old stairs');
});
