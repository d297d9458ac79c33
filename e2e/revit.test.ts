import { join } from 'node:path';
import { afterEach, test } from 'vitest';
import { type RevitSimulator, startRevitSimulator } from '../src/simulators/revit/startRevitSimulator';
import { App } from './driver/App';

let app: App | undefined;
let revit: RevitSimulator | undefined;
afterEach(async () => {
  await app?.end();
  await revit?.stop();
});

/** Opens the simulated house in a new app. */
async function openHouse() {
  app = await App.start();
  const { person } = app;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  const project = join(app.machine.home, 'Harbour House', 'House.rvt');
  revit = await startRevitSimulator({ project, home: app.machine.home });
  await person.click('House.rvt');
  await person.sees(/^Live$/m);
  return { app, person, project, revit };
}

test('a model shows its levels, and follows what changes in Revit', async () => {
  const { person, revit, project } = await openHouse();
  revit.act('rename', { ids: ['Ground Floor'], to: 'Entrance Floor' });
  await person.sees('Entrance Floor');

  // It stays readable, and is read anew when it is back without what was not saved.
  revit.act('close');
  await person.sees('Not live');
  await person.sees('Entrance Floor');
  revit.act('open', { path: project });
  await person.page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await person.sees('Ground Floor');
  await person.sees(/^Live$/m);
});
