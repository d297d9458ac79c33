import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, expect, test } from 'vitest';
import { startArchicadSimulator } from '../src/simulators/archicad/startArchicadSimulator';
import { App } from './driver/App';
import { openRevitHouse } from './driver/openRevitHouse';
import { ShownPlan } from './driver/ShownPlan';

/** Time in ms within which an edit would have arrived. */
const EDIT_MS = 1500;

const ends: (() => Promise<void>)[] = [];
afterEach(async () => {
  for (const end of ends.splice(0)) await end();
});

test('a sentence typed into a Revit drawing does not delete the selection, but its shortcut does', async () => {
  const { app, person, revit, plan } = await openRevitHouse({ onEnd: (end) => void ends.push(end) });
  const door = revit.idOf('D-01');
  await plan.click({ x: 5, y: 8.2 });
  for (const text of ['describe this door', 'open inside']) {
    await person.page.keyboard.type(text, { delay: 80 });
    await person.sees('You are typing in the drawing.');
    await wait(EDIT_MS);
    expect(revit.document.elements.has(door)).toBe(true);
  }
  await person.page.keyboard.type('de', { delay: 80 });
  await app.process.until('the door is deleted', () => !revit.document.elements.has(door));
});

test('clicks that slip or are repeated change nothing in Archicad, and short drags move a wall', async () => {
  const app = await App.start();
  ends.push(() => app.end());
  const { person, machine, process } = app;
  const { mouse } = person.page;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  const project = join(machine.home, 'Harbour House', 'House.pln');
  const archicad = await startArchicadSimulator({ project });
  ends.push(() => archicad.stop());
  await person.page.setViewport({ width: 2000, height: 1200 });
  await person.click('House.pln');
  await person.sees('Live');
  const plan = await ShownPlan.of(app, project);
  const walls = () => {
    const found = [...archicad.house.elements.values()].filter(({ type }) => type === 'Wall');
    return JSON.stringify(found.map(({ details }) => details.begCoordinate));
  };
  const before = walls();
  const [x, y] = plan.place({ x: 7, y: 5 });
  const slip = async (pixels: number, ms: number) => {
    await mouse.move(x, y);
    await mouse.down();
    await mouse.move(x + pixels, y, { steps: 3 });
    await wait(ms);
    await mouse.up();
  };

  await mouse.click(x, y);
  await slip(7, 0);
  await wait(EDIT_MS);
  expect(walls()).toBe(before);

  for (const by of [0, 2, 4]) await mouse.click(x, y + by);
  await wait(EDIT_MS);
  expect(walls()).toBe(before);
  await person.key('Escape');

  await slip(7, 400);
  await process.until('the wall has moved', () => walls() !== before);
});
