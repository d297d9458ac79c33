import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { startArchicadSimulator } from '../../src/simulators/archicad/startArchicadSimulator';
import { App } from './App';
import { ShownPlan } from './ShownPlan';

interface Opening {
  /** App that shows its start page. By default, a new one is started. */
  readonly app?: App;
  /** Called with a function for each thing that must end. By default, they end with the test. */
  readonly onEnd?: (end: () => Promise<void>) => void;
  /** Size of the window. In the app's first window, the doors on the plan are too small to click. */
  readonly size?: { readonly width: number; readonly height: number } | null;
}

/** Opens the simulated house in Archicad and in the app. */
export async function openArchicadHouse({
  app: given,
  onEnd = onTestFinished,
  size = { width: 2000, height: 1200 },
}: Opening = {}) {
  const app = given ?? (await App.start());
  if (!given) onEnd(() => app.end());
  const { person } = app;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  const project = join(app.folder, 'House.pln');
  const archicad = await startArchicadSimulator({ project });
  onEnd(() => archicad.stop());
  if (size) await person.page.setViewport(size);
  await person.press('House.pln', 'treeitem');
  await person.sees(/^Live$/m);
  const plan = await ShownPlan.of(app, project);
  return { app, person, project, archicad, plan };
}
