import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { tapirCall } from '../src/main/archicad/bridge';
import { isRecord } from '../src/shared/isRecord';
import type { ArchicadSimulator } from '../src/simulators/archicad/startArchicadSimulator';
import type { App } from './driver/App';
import { openArchicadHouse } from './driver/openArchicadHouse';
import type { Person } from './driver/Person';
import type { ShownPlan } from './driver/ShownPlan';

/** The tests form one working session: each test continues where the previous one ended. */
const ends: (() => Promise<void>)[] = [];
let app: App;
let archicad: ArchicadSimulator;
let person: Person;
let plan: ShownPlan;
let project: string;
beforeAll(async () => {
  ({ app, archicad, person, plan, project } = await openArchicadHouse({ onEnd: (end) => ends.push(end) }));
});
afterAll(async () => {
  for (const end of ends) await end();
});

type Details = Readonly<Record<string, unknown>>;

/** Returns the details of the newest element of a type in Archicad. */
const newest = (type: string): Details =>
  [...archicad.house.elements.values()].findLast((element) => element.type === type)?.details ?? {};

/** Returns the start point of a wall. */
function startOf({ begCoordinate: at }: Details): { x: number; y: number } {
  return isRecord(at) ? { x: Number(at.x), y: Number(at.y) } : { x: Number.NaN, y: Number.NaN };
}

const sent = (command: string) => archicad.requests.filter((request) => request.command === command).length;
const isNear = (one: number, other: number) => Math.abs(one - other) < 0.01;
const settled = () =>
  person.page.waitForFunction(() => !document.body.innerText.includes('Sending to Archicad'));

/** Clears the selection. Dolva passes this on to Archicad with a delay. */
async function deselect(): Promise<void> {
  await person.key('Escape', 'Escape');
  await app.process.until('Archicad has nothing selected', () => archicad.house.selection.size === 0);
}

// Points in the garden, where there is nothing to snap to.
const from = { x: -3, y: -6 };
const DOOR = { x: -1.7, y: -6 };

test('a wall is drawn, gets a door that stays within it, and changes its thickness', async () => {
  const { process } = app;
  const before = archicad.house.elements.size;
  // A click beside all elements starts a selection box, which must not interfere with the tool.
  await plan.click({ x: -3, y: -5 });
  await person.press('Wall');
  await person.sees('Enter First Node of Wall');
  await plan.click(from);
  // A smaller window has the same effect as a notice below the plan: the plan must stay in place under the
  // pointer.
  await person.page.setViewport({ width: 2000, height: 1100 });
  await person.page.evaluate(
    () => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))),
  );
  await plan.click({ x: 2, y: -6 });
  await person.page.setViewport({ width: 2000, height: 1200 });
  await plan.click({ x: 2, y: -5 });
  // While the wall is being drawn, this takes back its last point.
  await person.shortcut('Control', 'KeyZ');
  await person.key('Enter');
  await process.until('Archicad has the wall', () => archicad.house.elements.size === before + 1);
  await settled();
  // Ending the tool selects the created elements, and the Info Box shows them once the plan contains them.
  await person.key('Escape');
  await person.sees('Position:');

  // Each position is reached exactly, although the plan shows an undo or a redo with a delay.
  const moveTo = async (x: number) => {
    await person.fill('X', String(x * 1000));
    await person.key('Enter');
  };
  const isAt = (x: number) => () => Math.abs(startOf(newest('Wall')).x - x) < 1e-6;
  await moveTo(-3.5);
  await person.shortcut('Control', 'KeyZ');
  await moveTo(-2.8);
  await process.until('the wall is at the second position', isAt(-2.8));
  await person.shortcut('Control', 'KeyZ', 'KeyY');
  await moveTo(from.x);
  await process.until('the wall is back', isAt(from.x));

  await person.press('Measure');
  await plan.click(DOOR);
  await plan.click({ x: DOOR.x, y: -5 });
  // This takes back the last point of the measurement, not the last edit.
  await person.shortcut('Control', 'KeyZ');

  await person.press('Door');
  await plan.click(DOOR);
  await plan.click({ x: DOOR.x, y: -5 });
  await process.until('it has a door', () => archicad.house.elements.size === before + 2);
  await settled();
  await person.key('Escape');
  await person.sees('Home Story');

  const { begCoordinate: beg, endCoordinate: end } = newest('Wall');
  const length = isRecord(beg) && isRecord(end) ? Number(end.x) - Number(beg.x) : 0;
  expect(end).toMatchObject({ x: expect.closeTo(2, 1), y: expect.closeTo(-6, 1) });
  await plan.drag(DOOR, { x: 6, y: -5 });
  const { width } = newest('Door');
  const last = length - Number(width) / 2;
  const isAtTheEnd = () => isNear(Number(newest('Door').centerOffset), last);
  await process.until('the door has gone to the end of its wall', isAtTheEnd);

  await person.key('Escape');
  await plan.click({ x: -1, y: -6 });
  await person.fill('Thickness', '200');
  await person.key('Enter');
  await process.until('the wall is thicker', () => newest('Wall').begThickness === 0.2);
  await person.fill('Thickness', '0,25');
  await person.key('Enter');
  await person.sees('Lengths are in mm: type 0.25m for metres');
  await person.fill('Thickness', '0.2m');
  await person.key('Enter');
  // The unit stands beside the field.
  const thickness = await person.page.waitForSelector('::-p-aria([name="Thickness"][role="textbox"])');
  await expect.poll(() => thickness?.evaluate((field) => 'value' in field && field.value)).toBe('200');
  expect(sent('ModifyWalls')).toBe(1);

  // The field still shows 200 when the user types it again.
  archicad.act('delay', { command: 'ModifyWalls', ms: 800, times: 1 });
  for (const text of ['300', '200']) {
    await person.fill('Thickness', text);
    await person.key('Enter');
  }
  await process.until('Archicad has got both values', () => sent('ModifyWalls') === 3);
  await process.until('the last one counts', () => newest('Wall').begThickness === 0.2);
  expect(sent('CreateWalls')).toBe(1);
});

test('a wall and its door are moved in one step and restored in one step', async () => {
  await settled();
  await person.key('Escape', 'Escape');
  const { centerOffset } = newest('Door');
  await plan.click({ x: -2.5, y: -6 });
  await person.page.keyboard.down('Shift');
  await plan.click({ x: from.x + Number(centerOffset), y: -6 });
  await person.page.keyboard.up('Shift');
  await app.process.until('both are selected', () => archicad.house.selection.size === 2);

  const before = sent('MoveElements');
  await plan.drag({ x: -2.5, y: -6 }, { x: -2.5, y: -6.5 });
  await app.process.until('the wall has moved', () => isNear(startOf(newest('Wall')).y, -6.5));
  expect(sent('MoveElements')).toBe(before + 1);
  expect(newest('Door').centerOffset).toBe(centerOffset);

  await settled();
  await person.shortcut('Control', 'KeyZ');
  await app.process.until('the wall is back', () => isNear(startOf(newest('Wall')).y, -6));
});

test('corners of a slab are moved and rounded, and the slab is rotated by a typed angle', async () => {
  const { process } = app;
  // Returns the slab of the visible story.
  const slab = () => [...archicad.house.elements.values()].find(({ type }) => type === 'Slab');
  const corner = (at: number) => {
    const outline = slab()?.details.polygonOutline;
    const point = Array.isArray(outline) ? outline[at] : null;
    return isRecord(point) ? { x: Number(point.x), y: Number(point.y) } : { x: Number.NaN, y: Number.NaN };
  };
  const before = corner(0);
  await settled();
  await deselect();
  archicad.act('select', { ids: [slab()?.id ?? ''] });
  await person.sees('All Selected: 1');
  await plan.click(before);
  await person.sees('Reposition Slab Polygon Node.');
  await plan.click({ x: before.x - 1.3, y: before.y - 0.7 });
  await process.until('the corner has moved', () => corner(0).x < before.x - 1);
  await settled();
  const next = corner(3);
  await plan.click(next);
  await person.press('Fillet/Chamfer Node');
  await person.sees('Radius (mm)');
  await person.page.keyboard.type('500');
  await person.key('Enter');
  await process.until('the next one is round', () => !isNear(corner(3).x, next.x));
  await settled();
  await person.shortcut('Control', 'KeyZ');
  await process.until('it is sharp again', () => isNear(corner(3).x, next.x));
  await settled();
  await person.shortcut('Control', 'KeyZ');
  await process.until('it is back', () => isNear(corner(0).x, before.x));

  await settled();
  await person.shortcut('Control', 'KeyE');
  await plan.click(before);
  await plan.click({ x: before.x + 3, y: before.y });
  await person.key('Digit9', 'Digit0', 'Enter');
  await process.until('the slab has turned', () => isNear(corner(1).x, before.x));
  await settled();
  await person.shortcut('Control', 'KeyZ');
  await process.until('it has turned back', () => isNear(corner(1).y, before.y));
  await deselect();
});

test('several walls get new settings in one step, and then the settings of a favorite', async () => {
  const { process } = app;
  const wall = (id: string) => [...archicad.house.elements.values()].find((known) => known.id === id);
  await tapirCall(archicad.port, 'CreateFavoritesFromElements', {
    favoritesFromElements: [{ elementId: { guid: wall('IW-01')?.guid }, favorite: 'Bearing wall' }],
  });
  const ids = ['IW-02', 'IW-04', 'IW-05'];
  archicad.act('select', { ids });
  await person.sees('All Selected: 3');

  await person.press('Selection Settings');
  await person.sees('Editable: 3');
  await person.fill('Element ID', 'IW-X');
  await person.press('Geometry', 'tab');
  await person.sees('1 change');
  await person.fill('Height', '2500');
  await person.press('OK');
  await process.until('all are as high', () => {
    const walls = [...archicad.house.elements.values()].filter(({ id }) => id === 'IW-X');
    return walls.length === ids.length && walls.every(({ details }) => details.height === 2.5);
  });
  await settled();
  await person.shortcut('Control', 'KeyZ');
  await process.until('one step takes back all of it', () => wall('IW-04')?.details.height !== 2.5);

  await settled();
  await person.press('Favorites');
  await person.press('Bearing wall');
  await process.until('they are bearing walls', () =>
    ids.every((id) => wall(id)?.details.begThickness === 0.175),
  );
  await settled();
});

test("an edit that waits for the agent survives a tab change and doesn't overwrite newer changes", async () => {
  const folder = join(app.machine.home, 'Dolva', 'chats', 'one', 'intermediate');
  mkdirSync(folder, { recursive: true });
  const setBusy = (busy: boolean) =>
    writeFileSync(join(folder, 'archicad-state.json'), JSON.stringify({ busy, project, time: Date.now() }));
  const wall = () => [...archicad.house.elements.values()].find(({ id }) => id === 'IW-03')?.details ?? {};
  const { x } = startOf(wall());

  await person.key('Escape', 'Escape');
  setBusy(true);
  await person.sees('Dolva is working');
  await plan.click({ x: 7, y: 5 });
  await plan.drag({ x: 7, y: 5 }, { x: 8, y: 5 });
  await person.sees('held until Dolva finishes');
  expect(startOf(wall()).x).toBe(x);

  await person.click('notes.txt');
  await person.sees('Ask about the stairs');
  archicad.act('move', { ids: ['IW-03'], by: [0.5, 0] });
  await person.press('House.pln', 'tab');
  await person.sees('1 queued');
  setBusy(false);
  await person.press('Apply');
  await person.sees('changed in Archicad since you selected it');
  expect(startOf(wall()).x).toBeCloseTo(x + 0.5, 6);
  await person.press('Retry');
  await app.process.until('the wall has moved by both', () => isNear(startOf(wall()).x, x + 1.5));
});

test('a line is drawn on a worksheet, and the project is saved', async () => {
  const { page } = person;
  await settled();
  await page
    .locator('::-p-aria([name="WS-01 Wall Detail (Independent)"][role="treeitem"])')
    .click({ count: 2 });
  const sheet = await page.waitForSelector('canvas[aria-label="Floor plan of Wall Detail"]');
  const { x, y } = (await sheet?.clickablePoint()) ?? { x: 0, y: 0 };
  await person.press('Line');
  await page.mouse.click(x, y + 200);
  await page.mouse.click(x + 150, y + 200);
  await person.key('Enter');
  await app.process.until('Archicad has the line', () => sent('CreateLineElements') === 1);
  await settled();

  await person.shortcut('Control', 'KeyS');
  await app.process.until('Archicad saves', () => sent('SaveProject') === 1);
});
