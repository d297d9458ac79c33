import { join } from 'node:path';
import { startArchicadSimulator } from '../../src/simulators/archicad/startArchicadSimulator';
import { App } from './App';
import { ShownPlan } from './ShownPlan';

/** Opens the simulated house in Archicad and in a new app. `end` ends both. */
export async function openArchicadHouse() {
  const app = await App.start();
  const { person } = app;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  const project = join(app.machine.home, 'Harbour House', 'House.pln');
  const archicad = await startArchicadSimulator({ project });
  // In a small window, the doors on the plan would be too small to click.
  await person.page.setViewport({ width: 2000, height: 1200 });
  await person.click('House.pln');
  await person.sees('Live');
  const plan = await ShownPlan.of(app, project);
  const end = async () => {
    await app.end();
    await archicad.stop();
  };
  return { app, person, project, archicad, plan, end };
}
