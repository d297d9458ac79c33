import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { saveDocumentFile } from '../src/simulators/rhino/documentFile';
import { seedState } from '../src/simulators/rhino/seed';
import { type RhinoSimulator, startRhinoSimulator } from '../src/simulators/rhino/startRhinoSimulator';
import { App } from './driver/App';

let app: App | undefined;
let rhino: RhinoSimulator | undefined;
afterEach(async () => {
  await app?.end();
  await rhino?.stop();
});

test('text typed in a panel reaches Rhino however the field is left, and can be undone', async () => {
  app = await App.start();
  const { person, process, machine } = app;
  const { page } = person;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  const project = join(machine.home, 'Harbour House', 'House.3dm');
  await saveDocumentFile(project, seedState());
  rhino = await startRhinoSimulator({ project, home: machine.home });
  await person.press('House.3dm', 'treeitem');
  await person.sees(/^Live$/m);
  const { document } = rhino;
  const press = (role: string, name: string) =>
    page.locator(`::-p-aria([name="${name}"][role="${role}"])`).click();

  await press('tab', 'Layers');
  await press('button', 'New Layer');
  await page.keyboard.type('Roofing\n');
  await process.until('Rhino has the layer', () =>
    document.state.layers.some(({ name }) => name === 'Roofing'),
  );

  // The header of the list may cover the row.
  await page.$eval('[data-rhino-layer=Stairs]', (row) => row.scrollIntoView({ block: 'center' }));
  await page.locator('[data-rhino-layer=Stairs] td button[title]').click();
  await press('button', 'Select Objects');
  await press('tab', 'Properties');
  await press('textbox', 'Name');
  const names = () => [...document.state.objects.values()].map(({ name }) => name);
  const has = (end: string) => names().some((name) => name.endsWith(end));
  const before = names();
  await page.keyboard.type(' of oak\n');
  await process.until('Rhino has the name', () => has(' of oak'));
  await person.shortcut('Control', 'z');
  await process.until('Rhino has undone it', () => !has(' of oak'));
  expect(names()).toEqual(before);

  // The text belongs to the stairs, even if another object is selected in Rhino while the user types. Clicking
  // another tab removes the panel while its text has not been submitted yet.
  const [stair = ''] = document.selection;
  await press('textbox', 'Name');
  await page.keyboard.type(' of ');
  rhino.act('select', { ids: [rhino.idOf('C-01')] });
  await person.sees('1 selected');
  await page.keyboard.type('steel');
  await page.evaluate(() =>
    window.document.querySelector<HTMLElement>('[role=tab][aria-label=Layers]')?.click(),
  );
  await process.until('Rhino has the name', () => has(' of steel'));
  expect(document.state.objects.get(stair)?.name).toBe('ST-01 of steel');

  const showPanel = async (name: string) => {
    await press('button', 'Sidebar options');
    await press('menuitem', 'Show Panels…');
    await person.click(name);
    await press('button', 'Done');
  };
  // A text that is committed by the press on "Remove" must not bring its key back.
  await showPanel('Document User Text');
  await press('textbox', 'Project');
  await page.keyboard.type(' by the harbour');
  rhino.act('delay', { command: 'panel', ms: 500, times: 1 });
  await page.hover('[data-key=Project]');
  await press('button', 'Remove Project');
  await process.until('Rhino has removed the key', () => document.state.settings.document_text.length === 0);

  await showPanel('Notes');
  await press('textbox', 'Notes');
  await page.keyboard.type('By others. ');
  rhino.act('busy', { seconds: 600 });
  await press('tab', 'Layers');
  await person.sees('Notes: Rhino did not answer.');
  rhino.act('busy', { seconds: 0 });
  await person.press('Retry');
  await process.until('Rhino has the note', () => document.state.settings.notes.text.includes('By others. '));
}, 90_000);
