import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, expect, test } from 'vitest';
import { startArchicadSimulator } from '../src/simulators/archicad/startArchicadSimulator';
import { startRevitSimulator } from '../src/simulators/revit/startRevitSimulator';
import { saveDocumentFile } from '../src/simulators/rhino/documentFile';
import { seedState } from '../src/simulators/rhino/seed';
import { startRhinoSimulator } from '../src/simulators/rhino/startRhinoSimulator';
import { docxOf } from './driver/documents';
import { ShownPlan } from './driver/ShownPlan';
import { sharedApp } from './driver/sharedApp';

let program: { stop(): Promise<void> } | undefined;
afterEach(async () => {
  await program?.stop();
  program = undefined;
});

const WALL = { x: 7, y: 5 };

/** Opens a project in a window that is large enough for all palettes. */
async function openProject(name: string) {
  const app = await sharedApp();
  const { person } = app;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  await person.page.setViewport({ width: 1920, height: 1080 });
  const press = async (place: string) => {
    const found = await person.page.waitForSelector(`[data-pane=document] ${place}`, { visible: true });
    await found?.click({ offset: { x: 8, y: 8 } });
  };
  const undo = () => person.shortcut('Control', 'KeyZ');
  const hides = (text: string) =>
    person.page.waitForFunction((hidden) => !document.body.innerText.includes(hidden), {}, text);
  return { app, person, press, undo, hides, project: join(app.folder, name) };
}

test('in Archicad, typed values, Undo, tool shortcuts and Escape work whatever palette was clicked last', async () => {
  const { app, person, press, undo, hides, project } = await openProject('House.pln');
  const archicad = await startArchicadSimulator({ project });
  program = archicad;
  await person.press('House.pln', 'treeitem');
  await person.sees('0. Ground Floor');
  const plan = await ShownPlan.of(app, project);
  await plan.click(WALL);
  await person.sees('All Selected: 1');
  const height = () =>
    [...archicad.house.elements.values()].find(({ id }) => id === 'IW-03')?.details.height as number;
  const before = height();
  await person.fill('Height', '2800');
  await person.key('Enter');
  await app.process.until('the wall is higher', () => Math.abs(height() - 2.8) < 1e-6);
  await person.page.waitForFunction(() => !document.body.innerText.includes('Sending to Archicad'));
  await undo();
  await app.process.until('the wall is as it was', () => Math.abs(height() - before) < 1e-6);
  await person.fill('Height', '2900');
  await person.shortcut('Control', 'KeyS');
  await person.sees('Saved in Archicad');
  // The typed value is saved, too.
  expect(height()).toBeCloseTo(2.9);

  const palettes = [
    '[role=tree] [aria-selected=true]',
    '[aria-label="Toolbox"] button',
    '[aria-label="Info Box"]',
    '[role=toolbar][aria-label="Quick Options"]',
    '[role=tablist][aria-label="Documents"] [aria-selected=true]',
  ];
  for (const palette of palettes) {
    await press(palette);
    await person.key('KeyW');
    await person.sees('Enter First Node of Wall.');
    await person.key('Escape');
    await hides('Enter First Node of Wall.');
  }

  // The explorer, from which the project was opened, no longer has the focus.
  await plan.click(WALL);
  await person.sees('All Selected: 1');
  await person.key('Delete');
  await person.sees('Delete this element?');
  await person.key('Escape');
  await hides('Delete this element?');
  await person.press('House.pln', 'treeitem');
  await person.page.focus('[role=tree][aria-label="Project files"]');
  await person.key('Delete');
  await person.sees('Move House.pln to the Trash?');
});

test('in Revit, typed values, Undo, tool shortcuts and Escape work whatever palette was clicked last', async () => {
  const { app, person, press, undo, hides, project } = await openProject('House.rvt');
  const revit = await startRevitSimulator({ project, home: app.machine.home });
  program = revit;
  await person.press('House.rvt', 'treeitem');
  await person.sees(/^Live$/m);
  const plan = await ShownPlan.of(app, project);
  await plan.click(WALL);
  const comment = () => person.page.$eval('input[aria-label=Comments]', (field) => field.value);
  await person.fill('Comments', 'Fire wall');
  await person.key('Enter');
  const isAsked = (wanted: string) => revit.requests.some(({ command }) => command === wanted);
  await app.process.until('Revit is asked', () => isAsked('ops'));
  // Undo is refused while the edit is being sent.
  for (let look = 0; look < 40 && !isAsked('undo'); look += 1) {
    await undo();
    await wait(250);
  }
  await expect.poll(comment, { timeout: 15_000 }).toBe('');

  const palettes = [
    '[aria-label="Properties and Project Browser"]',
    '[role=tree] [role=treeitem]',
    '[role=tablist][aria-label="Ribbon tabs"] [role=tab]',
    '[role=tablist][aria-label="Documents"] [aria-selected=true]',
  ];
  for (const palette of palettes) {
    await press(palette);
    await person.key('KeyW', 'KeyA');
    await person.sees('Place Wall');
    await person.key('Escape');
    await hides('Place Wall');
  }
});

test('in Rhino, typed commands, Undo and Escape work whatever panel was clicked last', async () => {
  const { app, person, press, undo, project } = await openProject('House.3dm');
  await saveDocumentFile(project, seedState());
  const rhino = await startRhinoSimulator({ project, home: app.machine.home });
  program = rhino;
  await person.press('House.3dm', 'treeitem');
  await person.sees(/^Live$/m);
  const count = () => rhino.document.state.objects.size;
  const before = count();

  const panels = [
    // Nothing in the document has been clicked yet.
    null,
    '[role=tablist][aria-label="Documents"] [aria-selected=true]',
    '[role=tab][aria-label^="Layers"]',
    '[aria-label="Panels of Rhino"]',
    '[aria-label="Rhino"]',
  ];
  for (const panel of panels) {
    if (panel) await press(panel);
    await person.page.keyboard.type('Point');
    await person.key('Enter');
    await person.page.keyboard.type('1,1');
    await person.key('Enter');
    await app.process.until('the point is there', () => count() === before + 1);
    await undo();
    await app.process.until('the point is gone', () => count() === before);
    await person.key('Escape');
  }

  // While Rhino shows a dialog, typed text goes nowhere, so its Enter must not repeat the last command.
  rhino.act('dialog', { title: 'Options' });
  await person.sees('Rhino is showing a dialog');
  await person.key('Enter');
  rhino.act('dialog', { title: null });
  await person.sees('Command:');

  // Escape cancels only the selection box.
  rhino.act('select', { ids: ['C-01'] });
  await person.sees('1 selected');
  const { mouse } = person.page;
  const view = await person.page.waitForSelector('[data-rhino-view=Top]');
  const { x = 0, y = 0, width = 0, height = 0 } = (await view?.boundingBox()) ?? {};
  await mouse.move(x + 5, y + 40);
  await mouse.down();
  await mouse.move(x + width - 5, y + height - 5, { steps: 3 });
  await person.key('Escape');
  await mouse.up();
  await person.sees('1 selected');
  expect(rhino.document.selection).toEqual([rhino.idOf('C-01')]);
});

test('F6 moves the focus between the panes, and Tab skips the conversation in one step', async () => {
  const { app, person } = await openProject('House.pln');
  const place = () =>
    person.page.evaluate(() => {
      const { activeElement } = document;
      const pane = activeElement?.closest<HTMLElement>('[data-pane]')?.dataset.pane;
      return `${pane}: ${activeElement?.ariaLabel}`;
    });
  await app.write('List the folder');
  await person.sees('notes.txt');
  await person.page.waitForSelector('[aria-label=Conversation] a');
  // Without a document, there are only two panes.
  for (const pane of ['explorer: Project files', 'chat: Message Dolva']) {
    await person.key('F6');
    await expect.poll(place).toBe(pane);
  }
  await person.press('notes.txt', 'treeitem');
  await person.sees('Ask about the stairs');
  await expect.poll(place).toBe('document: notes.txt');
  const places: string[] = [];
  for (let step = 0; step < 3; step += 1) {
    await person.key('F6');
    await wait(50);
    places.push(await place());
  }
  expect(places).toEqual(['chat: Message Dolva', 'explorer: Project files', 'document: notes.txt']);

  const back = () => person.shortcut('Shift', 'Tab');
  await person.key('F6');
  await back();
  expect(await place()).toBe('chat: Conversation');
  await person.key('Tab');
  expect(await place()).toBe('chat: Message Dolva');
  await back();
  await person.key('Enter');
  expect(
    await person.page.evaluate(() => document.activeElement?.matches('[aria-label=Conversation] *')),
  ).toBe(true);
  await person.key('Escape');
  expect(await place()).toBe('chat: Conversation');

  // Letters go to the message, whatever was clicked in the chat or in the header.
  const message = '::-p-aria([name="Message Dolva"][role="textbox"])';
  await person.page.click('[aria-label=Conversation]');
  await person.page.keyboard.type('And the ');
  await person.page.click('[aria-label^="Hide explorer"]');
  await person.page.keyboard.type('roof');
  await person.press('Close notes.txt');
  await person.page.keyboard.type(', too');
  const written = () => person.page.$eval(message, ({ textContent }) => textContent);
  expect(await written()).toBe('And the roof, too');

  // So does pasted text.
  await person.page.keyboard.down('Control');
  await person.key('a', 'x');
  await person.page.click('[aria-label=Conversation]');
  await person.key('v');
  await person.page.keyboard.up('Control');
  await expect.poll(written).toBe('And the roof, too');
});

test('on a Russian keyboard, Ctrl+W closes a tab, and never the window', async () => {
  const { person } = await openProject('House.pln');
  await person.press('notes.txt', 'treeitem');
  await person.sees('Ask about the stairs');
  const session = await person.page.createCDPSession();
  const closeTab = async () => {
    const key = { key: 'ц', code: 'KeyW', windowsVirtualKeyCode: 87, modifiers: 2 };
    await session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key });
    await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
  };
  await closeTab();
  await person.page.waitForFunction(() => !document.body.innerText.includes('Ask about the stairs'));
  // Without a tab, the browser would close its window.
  await person.page.evaluate(() =>
    addEventListener('keydown', (event) => setTimeout(() => (document.title = `${event.defaultPrevented}`))),
  );
  await closeTab();
  await expect.poll(() => person.page.title()).toBe('true');
});

test('in Story Settings, the selected story is kept on the way to the buttons, and a question returns the focus', async () => {
  const { person, project } = await openProject('House.pln');
  const { page } = person;
  program = await startArchicadSimulator({ project });
  await person.press('House.pln', 'treeitem');
  await person.sees('0. Ground Floor');
  await page.focus('canvas[aria-label^="Floor plan of"]');
  await person.shortcut('Control', 'Digit7');
  await page.waitForSelector('[aria-label="Name of Roof"]');
  const focused = () =>
    page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent);
  await page.focus('[aria-label="Name of Roof"]');
  await person.key('ArrowDown');
  expect(await focused()).toBe('Name of Upper Floor');
  await person.key('ArrowUp');
  // The top story has no height.
  const fields: unknown[] = [];
  for (let step = 0; step < 3; step += 1) {
    await person.key('Tab');
    fields.push(await focused());
  }
  expect(fields).toEqual(['Elevation of Roof', 'Roof on sections', 'Insert Above']);

  await person.key('Enter');
  // The button is disabled once the story is inserted, and loses the focus.
  await page.waitForFunction(() => document.activeElement === document.body);
  await person.key('Escape');
  await person.sees('Discard your changes?');
  await person.key('Escape');
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.closest('[role=dialog]')?.textContent))
    .toContain('Story Settings');
});

test('a document can be copied from and its links followed without a mouse', async () => {
  const server = createServer((_, response) => response.end('<title>Oak</title>Prices of oak')).listen(
    0,
    '127.0.0.1',
  );
  program = { stop: async () => void server.close() };
  const { app, person } = await openProject('');
  const { page } = person;
  const heading = '<w:pPr><w:pStyle w:val="berschrift2"/></w:pPr><w:r><w:t>Stairs</w:t></w:r>';
  writeFileSync(
    join(app.folder, 'brief.docx'),
    docxOf(`<w:p>${heading}</w:p><w:p><w:r><w:t>Made of oak</w:t></w:r></w:p>`, {
      styles: '<w:style w:type="paragraph" w:styleId="berschrift2"><w:name w:val="heading 2"/></w:style>',
    }),
  );
  const { port } = server.address() as AddressInfo;
  writeFileSync(join(app.folder, 'links.md'), `[Prices](http://127.0.0.1:${port}/)`);

  await person.press('brief.docx', 'treeitem');
  await page.waitForSelector('::-p-aria([name="Stairs"][role="heading"])');
  await page.focus('[data-tab-focus]');
  await page.keyboard.down('Shift');
  await person.key('ArrowRight');
  await person.key('ArrowRight');
  const selected = () => page.evaluate(() => getSelection()?.toString());
  expect(await selected()).toBe('St');
  await person.key('ArrowDown');
  await page.keyboard.up('Shift');
  expect(await selected()).toMatch(/^Stairs\s+M/);

  await person.press('links.md', 'treeitem');
  const link = await page.waitForSelector('::-p-aria([name="Prices"][role="link"])');
  await link?.focus();
  await person.key('Enter');
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.ariaDescription), { timeout: 15_000 })
    .toContain('Open in system browser');
});
