import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { isRecord } from '../src/shared/isRecord';
import {
  type ArchicadSimulator,
  startArchicadSimulator,
} from '../src/simulators/archicad/startArchicadSimulator';
import { App } from './driver/App';
import { ShownPlan } from './driver/ShownPlan';

let app: App | undefined;
let archicad: ArchicadSimulator | undefined;
afterEach(async () => {
  await app?.end();
  await archicad?.stop();
});

/** Details of the last element of a type that Archicad has. */
function newest(type: string): Readonly<Record<string, unknown>> {
  const found = [...(archicad?.house.elements.values() ?? [])].findLast((element) => element.type === type);
  return found?.details ?? {};
}

test('a wall is drawn, gets a door that stays in it, and another thickness', async () => {
  app = await App.start();
  const { person, process } = app;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  const project = join(app.machine.home, 'Harbour House', 'House.pln');
  archicad = await startArchicadSimulator({ project });
  const elements = () => archicad?.house.elements.size ?? 0;
  // Nobody can aim at a door on a plan as small as a stamp.
  await person.page.setViewport({ width: 2000, height: 1200 });
  await person.click('House.pln');
  await person.sees('Live');
  const plan = await ShownPlan.of(app, project);
  const before = elements();

  // In the garden, where there is nothing to snap to.
  const [from, to] = [
    { x: -3, y: -6 },
    { x: 2, y: -6 },
  ];
  await person.press('Wall');
  await plan.click(from);
  await plan.click(to);
  await person.key('Enter');
  await process.until('Archicad has the wall', () => elements() === before + 1);
  await person.key('Escape');

  await person.press('Door');
  await plan.click({ x: -1.7, y: -6 });
  await plan.click({ x: -1.7, y: -5 });
  await process.until('it has a door', () => elements() === before + 2);
  await person.page.waitForFunction(() => !document.body.innerText.includes('Sending to Archicad'));
  // With the tool given up, what it has made is selected, and the Info Box tells of it.
  await person.key('Escape');
  await person.sees('Home Story');

  const { begCoordinate: beg, endCoordinate: end } = newest('Wall');
  const length = isRecord(beg) && isRecord(end) ? Number(end.x) - Number(beg.x) : 0;
  await plan.drag({ x: -1.7, y: -6 }, { x: 6, y: -5 });
  const { width } = newest('Door');
  const last = length - Number(width) / 2;
  const isAtTheEnd = () => Math.abs(Number(newest('Door').centerOffset) - last) < 1e-3;
  await process.until('the door has gone to the end of its wall', isAtTheEnd);

  await person.key('Escape');
  await plan.click({ x: -1, y: -6 });
  await person.fill('Thickness', '200');
  await person.key('Enter');
  await process.until('the wall is thicker', () => newest('Wall').begThickness === 0.2);
  expect(archicad.requests.filter(({ command }) => command === 'CreateWalls')).toHaveLength(1);
});
