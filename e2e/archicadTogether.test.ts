import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ArchicadSimulator } from '../src/simulators/archicad/startArchicadSimulator';
import type { App } from './driver/App';
import { openArchicadHouse } from './driver/openArchicadHouse';
import type { Person } from './driver/Person';
import type { ShownPlan } from './driver/ShownPlan';
import { selectInArchicad } from './driver/selectInArchicad';

/** The tests form one working session, in which a colleague changes the same project in Archicad. */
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

const wall = (id: string) => [...archicad.house.elements.values()].find((element) => element.id === id);
const newest = (type: string) =>
  [...archicad.house.elements.values()].findLast((element) => element.type === type);
const settled = () =>
  person.page.waitForFunction(() => !document.body.innerText.includes('Sending to Archicad'));
/** Archicad doesn't report some changes. They are read when the user returns to Dolva's window. */
const comeBack = () => person.page.evaluate(() => window.dispatchEvent(new Event('focus')));

/** Time in ms within which the editor shows what was selected or deleted in Archicad. */
const SELECTION_MS = 1000;
const select = (id: string) => selectInArchicad(person, archicad, [id]);

async function openSettingsOf(id: string): Promise<void> {
  await select(id);
  await person.shortcut('Control', 'KeyT');
  await person.page.waitForSelector('[role=dialog]');
  await person.sees('Editable: 1');
}

interface Row {
  readonly change: string;
  /** What the user does before the change. */
  readonly before?: () => Promise<unknown>;
  /** What the colleague does in Archicad. */
  readonly colleague: () => unknown;
  /** What the user does then. */
  readonly after?: () => Promise<unknown>;
  /** What the open tab must show. */
  readonly shown: readonly string[];
}

const rows: readonly Row[] = [
  {
    change: 'another scale',
    colleague: () => archicad.act('scale', { scale: 20 }),
    after: comeBack,
    shown: ['1:20'],
  },
  {
    change: 'a renamed layer',
    colleague: () => archicad.act('attribute', { type: 'Layer', name: 'Site', rename: 'Garden' }),
    async after() {
      await comeBack();
      await person.click('All layers');
    },
    shown: ['Garden'],
  },
  {
    change: 'a height in the open settings',
    async before() {
      await openSettingsOf('IW-02');
      await person.press('Geometry', 'tab');
    },
    colleague: () => archicad.act('change', { ids: ['IW-02'], details: { height: 2.2 } }),
    async after() {
      await person.fill('Height', '2500');
      await person.press('OK');
    },
    shown: ['1 element changed in Archicad since you selected it'],
  },
  {
    change: 'a name of a zone that is being typed',
    async before() {
      await select('0.4');
      await person.fill('Name', 'Office');
    },
    colleague: () => archicad.act('change', { ids: ['0.4', '0.5'], details: { name: 'Library' } }),
    async after() {
      // An earlier change of one element may still be shown.
      await person.sees('2 elements changed by Archicad');
      await person.key('Enter');
    },
    shown: ['Change Zone: 1 element changed in Archicad since you selected it'],
  },
  {
    change: 'a deleted wall in the open settings',
    before: () => openSettingsOf('IW-05'),
    colleague: () => archicad.act('delete', { ids: ['IW-05'] }),
    shown: ['No longer in the project', 'Selected: 0 Editable: 0'],
  },
  {
    change: 'a text in the open Project Notes',
    async before() {
      await person.press('File', 'menuitem');
      await person.page.locator('::-p-aria([name="Info"][role="menuitem"])').hover();
      await person.press('Project Notes…', 'menuitem');
      await person.fill('Client', 'Ada');
    },
    colleague: () => archicad.act('notes', { client: 'Grace' }),
    after: () => person.press('OK'),
    shown: ['“Project Notes” was changed in Archicad in the meantime', 'In Archicad now: Grace'],
  },
  {
    change: 'a deleted worksheet',
    async before() {
      await person.page
        .locator('::-p-aria([name="WS-01 Wall Detail (Independent)"][role="treeitem"])')
        .click({ count: 2 });
      await person.page.waitForSelector('canvas[aria-label="Floor plan of Wall Detail"]');
      await person.press('Line');
    },
    colleague: () => archicad.act('deleteView', { id: 'WS-01' }),
    shown: ['“WS-01 Wall Detail” is no longer in the project.'],
  },
  {
    change: 'a new section, and that it is deleted again',
    async before() {
      archicad.act('createView', { type: 'Section', id: 'S-02', name: 'Stairs' });
      await person.page.locator('::-p-aria([name="S-02 Stairs"][role="treeitem"])').click({ count: 2 });
      await person.page.waitForSelector('::-p-aria([name="S-02 Stairs"][role="tab"])');
    },
    colleague: () => archicad.act('deleteView', { id: 'S-02' }),
    shown: ['“S-02 Stairs” is no longer in the project.'],
  },
];

test.each(rows)('an open tab notices $change', async ({ before, colleague, after, shown }) => {
  await before?.();
  await colleague();
  await after?.();
  for (const text of shown) await person.sees(text);
  await person.key('Escape');
  if (await person.page.$('::-p-aria([name="Discard"][role="button"])')) await person.press('Discard');
  await person.page.waitForFunction(() => !document.querySelector('[role=dialog], [role=menu]'));
  expect(wall('IW-02')?.details.height).not.toBe(2.5);
});

test('undoing a wall asks if a colleague has put a window into it, and a held key undoes one step', async () => {
  await person.page.waitForSelector('canvas[aria-label="Floor plan of Ground Floor"]');
  await plan.click({ x: -3, y: -5 });
  const last = newest('Wall')?.guid;
  await person.press('Wall');
  await person.sees('Enter First Node of Wall');
  await plan.click({ x: -3, y: -6 });
  await plan.click({ x: 1, y: -6 });
  await person.key('Enter');
  await app.process.until('Archicad has the wall', () => newest('Wall')?.guid !== last);
  await settled();
  await person.key('Escape', 'Escape');
  const guid = newest('Wall')?.guid ?? '';
  archicad.act('draw', { type: 'Window', ownerElementId: { guid }, centerOffset: 1 });
  await person.shortcut('Control', 'KeyZ');
  await person.sees('also deletes a door, window or skylight added or changed since');
  expect(archicad.house.elements.has(guid)).toBe(true);
  await person.press('Undo anyway');
  await app.process.until('the wall is gone', () => !archicad.house.elements.has(guid));

  const start = () => JSON.stringify(wall('IW-03')?.details.begCoordinate);
  const places = [start()];
  await plan.click({ x: 7, y: 5 });
  for (const x of [7, 8]) {
    await plan.drag({ x, y: 5 }, { x: x + 1, y: 5 });
    await app.process.until('the wall has moved', () => start() !== places.at(-1));
    await settled();
    places.push(start());
  }
  const { keyboard } = person.page;
  await keyboard.down('Control');
  // Each further `down` without an `up` is what the keyboard sends while the key is held.
  for (let repeat = 0; repeat < 12; repeat += 1) {
    await keyboard.down('KeyZ');
    await wait(50);
  }
  await keyboard.up('KeyZ');
  await keyboard.up('Control');
  await person.sees('Undo has been Done');
  await settled();
  expect(start()).toBe(places[1]);
});

test('Ctrl+Z undoes an edit that a slow Archicad has not finished yet', async () => {
  const rounded = (_: string, value: unknown) => (typeof value === 'number' ? value.toFixed(3) : value);
  const start = () => JSON.stringify(wall('IW-03')?.details.begCoordinate, rounded);
  const before = start();
  archicad.act('delay', { command: 'MoveElements', ms: 800 });
  await plan.drag({ x: 8, y: 5 }, { x: 9, y: 5 });
  await person.shortcut('Control', 'KeyZ');
  await person.sees('Undo waits until Archicad has finished “Drag element”.');
  await app.process.until('the wall has moved', () => start() !== before);
  await app.process.until('the wall is back', () => start() === before);
  archicad.act('heal');
  await settled();
});

test('after a deletion, a second Ctrl+Z asks before it undoes an older step', async () => {
  const start = () => JSON.stringify(wall('IW-03')?.details.begCoordinate);
  const before = start();
  await person.key('Escape');
  await select('IW-04');
  await person.key('Delete');
  await person.press('Delete');
  await app.process.until('the wall is gone', () => wall('IW-04') === undefined);
  await settled();
  await person.shortcut('Control', 'KeyZ');
  await person.sees('Dolva cannot undo “Delete element”');
  await person.shortcut('Control', 'KeyZ');
  await person.sees('Undo “Drag element” instead?');
  await person.key('Escape');
  expect(start()).toBe(before);
});

test('an edit that waits for the agent can be brought back if discarded, and a newer value is applied after it', async () => {
  const folder = join(app.machine.home, 'Dolva', 'chats', 'one', 'intermediate');
  mkdirSync(folder, { recursive: true });
  const setBusy = (busy: boolean) =>
    writeFileSync(join(folder, 'archicad-state.json'), JSON.stringify({ busy, project, time: Date.now() }));
  const setHeight = async (millimetres: string) => {
    await openSettingsOf('IW-02');
    await person.press('Geometry', 'tab');
    await person.fill('Height', millimetres);
    await person.press('OK');
  };
  const height = () => wall('IW-02')?.details.height;

  setBusy(true);
  await person.sees('Dolva is working');
  await setHeight('2600');
  await person.sees('held until Dolva finishes');
  await person.press('Discard');
  await person.sees('Discarded 1 queued edit in House.pln');
  await person.press('Undo');
  await person.sees('1 queued');

  setBusy(false);
  await person.sees('Apply 1 queued edit in House.pln?');
  await setHeight('2700');
  await person.sees('Apply 2 queued edits in House.pln?');
  await person.press('Apply');
  await app.process.until('the wall has the newer height', () => height() === 2.7);
  await person.page.waitForFunction(() => !document.body.innerText.includes('queued'));
  expect(height()).toBe(2.7);
});

test('text typed in the Info Box belongs to the elements that were selected when the user began to type', async () => {
  const { page } = person;
  const type = async (field: string, text: string) => {
    await page.locator(`input[aria-label="${field}"]`).click();
    await page.keyboard.type(text);
  };
  const isShown = (field: string, value: string) =>
    expect.poll(() => page.$eval(`input[aria-label="${field}"]`, (input) => input.value)).toBe(value);
  await select('C-01');
  await type('Element ID', '-');
  archicad.act('select', { ids: ['IW-03'] });
  await wait(SELECTION_MS);
  await page.keyboard.type('new');
  await person.key('Enter');
  await app.process.until('the column has the ID', () => wall('C-01-new') !== undefined);
  expect(wall('IW-03')).toBeDefined();
  await isShown('Element ID', 'IW-03');

  await select('TX-01');
  await type('Text', ' and');
  archicad.act('delete', { ids: ['TX-01'] });
  await wait(SELECTION_MS);
  await page.keyboard.type(' garden');
  await person.key('Enter');
  await person.sees('Set Text to “Terrace and garden”: no longer in the project.');

  // A list closes, so that its choice can't go to other elements.
  await select('IW-03');
  await page.locator('button[aria-label^="Structure Attribute"]').click();
  await page.waitForSelector('[aria-label="Building Materials"]');
  archicad.act('select', { ids: ['IW-02'] });
  await page.waitForFunction(() => !document.querySelector('[aria-label="Building Materials"]'));
});

test('a plan stays on its story if another one is inserted below, and no tool goes on if the story is deleted', async () => {
  const shownTab = (name: string) => person.page.waitForSelector(`::-p-aria([name="${name}"][role="tab"])`);
  const drawWall = async (y: number) => {
    await person.sees('Enter First Node of Wall');
    await plan.click({ x: -3, y });
    await plan.click({ x: 1, y });
    await person.key('Enter');
  };
  archicad.act('insertStory', { below: 0, name: 'Cellar' });
  await shownTab('1. Ground Floor');
  await person.press('Wall');
  const last = newest('Wall')?.guid;
  await drawWall(-6);
  await app.process.until('Archicad has the wall', () => newest('Wall')?.guid !== last);
  expect(newest('Wall')?.floorIndex).toBe(1);
  await settled();

  archicad.act('deleteStory', { index: 1 });
  await person.sees('“1. Ground Floor” is no longer in the project.');
  const left = newest('Wall')?.guid;
  await plan.click({ x: -3, y: -6 });
  await plan.click({ x: 1, y: -6 });
  await person.key('Enter');
  await settled();
  expect(newest('Wall')?.guid).toBe(left);
});
