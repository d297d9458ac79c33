import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { startRevitSimulator } from '../../src/simulators/revit/startRevitSimulator';
import { App } from './App';
import { ShownPlan } from './ShownPlan';

/** Opens the simulated house in Revit and in a new app. Both end with the test, or when `onEnd` says. */
export async function openRevitHouse(onEnd: (end: () => Promise<void>) => void = onTestFinished) {
  const app = await App.start();
  onEnd(() => app.end());
  const { person } = app;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  const project = join(app.machine.home, 'Harbour House', 'House.rvt');
  const revit = await startRevitSimulator({ project, home: app.machine.home });
  onEnd(() => revit.stop());
  await person.click('House.rvt');
  await person.sees(/^Live$/m);
  const plan = await ShownPlan.of(app, project);
  return { app, person, project, revit, plan };
}
