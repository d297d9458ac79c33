import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { type RevitSimulator, startRevitSimulator } from '../../src/simulators/revit/startRevitSimulator';
import { App } from './App';
import { ShownPlan } from './ShownPlan';

interface Opening {
  /** App that shows its start page. By default, a new one is started. */
  readonly app?: App;
  /** Called with a function for each thing that must end. By default, they end with the test. */
  readonly onEnd?: (end: () => Promise<void>) => void;
  /** Called before the house is opened in the app. */
  readonly begin?: (revit: RevitSimulator) => void;
}

/** Opens the simulated house in Revit and in the app. */
export async function openRevitHouse({ app: given, onEnd = onTestFinished, begin = () => {} }: Opening = {}) {
  const app = given ?? (await App.start());
  if (!given) onEnd(() => app.end());
  const { person } = app;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  const project = join(app.folder, 'House.rvt');
  const revit = await startRevitSimulator({ project, home: app.machine.home });
  onEnd(() => revit.stop());
  begin(revit);
  await person.press('House.rvt', 'treeitem');
  await person.sees(/^Live$/m);
  const plan = await ShownPlan.of(app, project);
  return { app, person, project, revit, plan };
}
