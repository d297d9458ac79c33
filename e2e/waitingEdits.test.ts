import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { type RevitSimulator, startRevitSimulator } from '../src/simulators/revit/startRevitSimulator';
import { App } from './driver/App';
import { ShownPlan } from './driver/ShownPlan';

let app: App | undefined;
let revit: RevitSimulator | undefined;
afterEach(async () => {
  await app?.end();
  await revit?.stop();
});

test('an edit that waits for the agent survives a closed tab and a reload, and closing the window asks for confirmation', async () => {
  app = await App.start();
  const { machine, person } = app;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  const project = join(machine.home, 'Harbour House', 'House.rvt');
  const program = await startRevitSimulator({ project, home: machine.home });
  revit = program;
  const chat = join(machine.home, 'Dolva', 'chats', 'one', 'intermediate');
  mkdirSync(chat, { recursive: true });
  const setBusy = (busy: boolean) =>
    writeFileSync(
      join(chat, 'revit-state.json'),
      JSON.stringify({ busy, document_path: project, time: Date.now() }),
    );
  const wallX = () => {
    const shape = program.document.elements.get(program.idOf('IW-03'))?.shape;
    return shape?.kind === 'wall' ? shape.a.x : Number.NaN;
  };
  const before = wallX();

  await person.press('House.rvt', 'treeitem');
  await person.sees(/^Live$/m);
  const plan = await ShownPlan.of(app, project);
  const wall = { x: 7, y: 5 };
  await plan.click(wall);
  await person.key('KeyM', 'KeyV');
  await plan.click(wall);
  setBusy(true);
  await person.sees('Dolva is working');
  await plan.click({ x: wall.x + 1, y: wall.y });
  await person.sees('Move 1 element: held until Dolva finishes');

  await person.page.evaluate(() => dolva.window.close());
  await person.sees('Close the window?');
  await person.press('Cancel');
  // The dialog still receives clicks while it fades out.
  await person.page.waitForFunction(() => !document.querySelector('[role=dialog]'));
  await person.press('Close House.rvt');
  await person.sees('House.rvt: 1 edit waits for Dolva to finish. Open it again to apply.');
  await person.page.waitForFunction(() => !document.querySelector('[role=tab][title$="House.rvt"]'));

  await person.page.reload();
  await person.click('Harbour House');
  await person.press('House.rvt', 'treeitem');
  await person.sees(/^Live$/m);
  await person.sees('1 queued');
  expect(wallX()).toBe(before);
  setBusy(false);
  await person.sees('Dolva has finished. Apply 1 queued edit in House.rvt?');
  // The Properties palette also has a button with this name.
  await person.page.locator('[data-sonner-toast] button::-p-text(Apply)').click();
  await app.process.until('the wall has moved', () => wallX() > before + 0.5);
});
