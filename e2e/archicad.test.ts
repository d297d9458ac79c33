import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { isRecord } from '../src/shared/isRecord';
import {
  type ArchicadSimulator,
  startArchicadSimulator,
} from '../src/simulators/archicad/startArchicadSimulator';
import { openArchicadHouse } from './driver/openArchicadHouse';
import { sharedApp } from './driver/sharedApp';

let archicad: ArchicadSimulator;

/** The id of a wall in the simulated house, and a point on it. */
const WALL = { id: 'IW-03', x: 7, y: 5 };

const wall = () => [...archicad.house.elements.values()].find(({ id }) => id === WALL.id);

function wallX(): number {
  const begin = wall()?.details.begCoordinate;
  return isRecord(begin) && typeof begin.x === 'number' ? begin.x : Number.NaN;
}

async function openHouse() {
  const house = await openArchicadHouse({ app: await sharedApp(), size: null });
  archicad = house.archicad;
  return house;
}

test('the buttons of the editor stay in place while its project opens', async () => {
  const { person } = await openHouse();
  const { page } = person;
  await page.setViewport({ width: 1360, height: 860 });
  await person.sees('All Layers');
  await person.press('Back to projects');
  await person.sees('Open project');
  await page.evaluate(() => {
    const places = new Map<Element, { readonly name: string | null; readonly seen: Set<string> }>();
    const look = () => {
      for (const button of document.querySelectorAll('main button[aria-label]')) {
        if (!button.checkVisibility({ visibilityProperty: true })) continue;
        const { x, y } = button.getBoundingClientRect();
        const name = button.getAttribute('aria-label');
        if (!places.has(button)) places.set(button, { name, seen: new Set() });
        places.get(button)?.seen.add(`${Math.round(x)}, ${Math.round(y)}`);
      }
      requestAnimationFrame(look);
    };
    look();
    Object.assign(globalThis, { places });
  });
  await person.click('Harbour House');
  await person.sees('All Layers');
  // Buttons that move after they were shown do so within this time.
  await wait(500);
  const places = await page.evaluate(() =>
    [
      ...(
        Reflect.get(globalThis, 'places') as Map<Element, { name: string | null; seen: Set<string> }>
      ).values(),
    ].map(({ name, seen }) => [name, ...seen]),
  );
  expect(places.length).toBeGreaterThan(50);
  expect(places.filter(([, ...seen]) => seen.length > 1)).toEqual([]);
});

test('a wall can be dragged and restored while others move it in Archicad', async () => {
  const { app, person, project, plan, archicad: program } = await openHouse();

  await plan.click(WALL);
  await app.process.until('Archicad selects the wall, too', () => program.house.selection.size === 1);
  await plan.drag(WALL, { x: WALL.x + 1, y: WALL.y });
  await app.process.until('the wall has moved', () => wallX() !== WALL.x);
  expect(wallX()).toBeCloseTo(WALL.x + 1, 1);
  const sent = () => program.requests.filter(({ command }) => command === 'MoveElements').length;
  expect(sent()).toBe(1);

  await person.page.waitForFunction(() => !document.body.innerText.includes('Sending to Archicad'));
  await person.shortcut('Control', 'KeyZ');
  await person.sees('Drag / Ground Floor - Undo has been Done');
  expect(wallX()).toBeCloseTo(WALL.x, 6);

  // A wall that someone else moves meanwhile can be dragged from its new position.
  await person.key('Escape');
  await app.process.until('nothing is selected', () => program.house.selection.size === 0);
  await person.click('notes.txt');
  await person.sees('Ask about the stairs');
  program.act('move', { ids: [WALL.id], by: [1.5, 0] });
  await person.press('House.pln', 'tab');
  const moved = { ...WALL, x: WALL.x + 1.5 };
  for (let look = 0; look < 10 && !program.house.selection.has(wall()?.guid ?? ''); look++) {
    await plan.click(moved);
    await wait(600);
  }
  await plan.drag(moved, WALL);
  await app.process.until('the wall is back', () => Math.abs(wallX() - WALL.x) < 0.1);

  // Between the explorer and the chat there is no space for the Navigator, so it closes once a view is
  // chosen.
  await person.press('Project Map');
  const navigator = '::-p-aria([name="Search Project Map"])';
  await person.page.waitForSelector(navigator);
  await person.page.locator('::-p-aria([name="1. Upper Floor"][role="treeitem"])').click({ count: 2 });
  await person.page.waitForSelector('canvas[aria-label="Floor plan of Upper Floor"]');
  expect(await person.page.$(navigator)).toBeNull();

  program.act('quit');
  await person.sees('Not live');
  expect(await person.page.$('canvas[aria-label="Floor plan of Upper Floor"]')).not.toBeNull();
  const again = await startArchicadSimulator({ project });
  onTestFinished(() => again.stop());
  await person.page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await person.sees(/^Live$/m);
});

test('menus, keys and the toolbar send commands and window settings to Archicad', async () => {
  const { app, person, archicad, plan } = await openHouse();
  const arrives = (command: string) =>
    app.process.until(`${command} arrives`, () => archicad.requests.some((sent) => sent.command === command));

  await plan.click(WALL);
  await app.process.until('Archicad selects the wall, too', () => archicad.house.selection.size === 1);
  await person.press('Edit', 'menuitem');
  await person.page.locator('::-p-aria([name="Locking"][role="menuitem"])').hover();
  await person.press('Lock', 'menuitem');
  await arrives('LockElements');
  await person.press('Undo Lock');
  await arrives('UnlockElements');

  // Keys pressed while the chat has the focus must not affect the wall.
  await person.click('What are we building');
  await person.key('Delete');
  await plan.click(WALL);
  await person.shortcut('Control', 'KeyR');
  await arrives('RotateElements');
  expect(wall()).toBeDefined();
  await person.page.waitForSelector('::-p-aria([name="Undo Quick Rotate Counter-Clockwise"])');

  await person.press('Drawing Scale: 1:100');
  await person.press('1:50', 'menuitemradio');
  await person.sees("Drawing Scale: 1:50 in Archicad's window.");
  await arrives('SetCurrentWindowDrawingScale');
});

test('the Navigator opens sections, creates worksheets and renames stories', async () => {
  const { app, person, archicad: program } = await openHouse();
  await person.page.setViewport({ width: 1920, height: 1080 });
  await person.press('S-01 Section A', 'treeitem');
  await person.key('Enter');
  await person.page.waitForSelector('canvas[aria-label="Floor plan of Section A"]');

  await person.press('WS-01 Wall Detail (Independent)', 'treeitem');
  await person.press('New Independent Worksheet…');
  await person.page.waitForSelector('::-p-aria([name="New Worksheet"][role="dialog"])');
  await person.page.keyboard.type('Kitchen');
  await person.key('Enter');
  await person.sees('This worksheet is empty');
  await person.sees('WS-02 Kitchen (Independent)');

  await person.press('1. Upper Floor', 'treeitem');
  await person.fill('Name', 'Attic');
  await person.key('Enter');
  await app.process.until('Archicad has the new name', () =>
    program.house.stories.some(({ name }) => name === 'Attic'),
  );
  await person.sees('1. Attic');
});

/** Without a graphics card, drawing a model takes long on a busy machine. */
const DRAWN = { timeout: 90_000 };

test('the 3D view shows changes from Archicad and keeps its state in a background tab', async () => {
  const { person, archicad } = await openHouse();
  const { page } = person;
  const exports = () => archicad.requests.filter(({ command }) => command === 'IFCFileOperation').length;
  await person.press('Window', 'menuitem');
  await page.locator('::-p-aria([name="Navigate"][role="menuitem"])').hover();
  await person.press('3D', 'menuitem');
  await page.waitForSelector('[aria-label^="Capture the view"]:not(:disabled)', DRAWN);

  const before = exports();
  archicad.act('move', { ids: [WALL.id], by: [1.5, 0] });
  await person.sees('Updating the 3D model');
  await page.waitForFunction(() => !document.body.innerText.includes('Updating the 3D model'), DRAWN);
  expect(exports()).toBe(before + 1);

  await person.click('notes.txt');
  await person.sees('Ask about the stairs');
  await person.press('House.pln', 'tab');
  const first = await page.waitForFunction(
    () => document.querySelector('[aria-label="3D view"] canvas') && document.body.innerText,
    DRAWN,
  );
  expect(await first.jsonValue()).not.toMatch(/3D model|3D view/);
});

test('renaming a surface and adding a classification can be undone', async () => {
  const { app, person, archicad: program } = await openHouse();
  const { page } = person;
  const surfaces = () => (program.house.attributes.get('Surface') ?? []).map(({ name }) => name);
  const openSurfaces = async () => {
    await person.press('Options', 'menuitem');
    await page.locator('::-p-aria([name="Element Attributes"][role="menuitem"])').hover();
    await person.press('Surfaces…', 'menuitem');
  };
  const isClosed = () => page.waitForFunction(() => !document.querySelector('[role=dialog]'));
  await openSurfaces();
  await person.press('Oak', 'option');
  await person.fill('Name', 'Larch');
  await person.key('Enter');
  await isClosed();
  expect(surfaces()).toContain('Larch');

  // Undoing a deletion in the dialog restores only the deleted surface.
  await openSurfaces();
  await person.press('New');
  await page.keyboard.type('Clay');
  await person.press('Steel', 'option');
  await person.press('Delete');
  await person.press('OK');
  await person.sees('Delete Steel?');
  await person.key('Escape');
  await person.press('Clay new', 'option');
  await person.key('Escape');
  await person.press('Discard');
  await isClosed();
  expect(surfaces()).toEqual(expect.arrayContaining(['Larch', 'Steel']));

  await person.press('Options', 'menuitem');
  await person.press('Classification Manager…', 'menuitem');
  await person.press('1 Structure', 'option');
  await person.press('New Under It');
  await page.keyboard.type('1.9');
  await person.key('Tab');
  await page.keyboard.type('Foundation');
  await person.key('Enter');
  await person.press('1.9 Foundation', 'option');

  // Typed text is discarded only after a question, except while it is being sent.
  await person.fill('Name', 'Foundations');
  await person.press('1 Structure', 'option');
  await person.press('Discard');
  await person.fill('Name', 'Structures');
  program.act('delay', { ms: 3000, times: 1 });
  await person.press('Apply');
  await person.key('Escape');
  await isClosed();
  await person.press('Undo Change the classification 1');
  await person.press('Undo Add the classification 1.9');
  // Archicad can't report whether a colleague has classified elements with it.
  await person.press('Undo anyway');
  await person.press('Undo Change the attributes');
  await app.process.until('the surface has its name again', () => surfaces().includes('Oak'));
});

test('walls without a fire rating are found and get one, elements move into a new design option, and everything can be undone', async () => {
  const { app, person, plan, archicad: program } = await openHouse();
  const { page } = person;
  const choose = async (name: string, text: string) => {
    await vi.waitFor(async () => {
      const field = (await page.$$(`::-p-aria([name="${name}"][role="combobox"])`)).at(-1);
      const value = await field?.evaluate(
        (select, wanted) =>
          select instanceof HTMLSelectElement
            ? [...select.options].find((option) => option.text.includes(wanted))?.value
            : undefined,
        text,
      );
      if (value === undefined) throw new Error(`The list ${name} has no entry ${text}.`);
      await field?.select(value);
    });
  };
  const rated = () =>
    [...program.house.elements.values()].filter(({ kept }) =>
      Object.values(kept?.properties ?? {}).includes('F60'),
    );
  const before = rated().length;

  await plan.click(WALL);
  await person.shortcut('Control', 'KeyF');
  await person.press('Add criterion');
  await choose('Criterion', 'Property');
  await choose('Property', 'Fire Rating');
  await person.sees(/^[1-9]\d* elements$/m);
  const count = Number(/^(\d+) elements$/m.exec(await person.shown())?.[1]);
  await person.press('Select');
  await person.sees(`All Selected: ${count}`);

  await person.shortcut('Control', 'KeyT');
  await person.press('Classification and Properties', 'tab');
  await person.sees('Fire Rating');
  await choose('Fire Rating', 'F60');
  await person.press('OK');
  await app.process.until('they have one', () => rated().length === before + count);

  // The palette stays open beside the plan, can be dragged away, and is updated after Undo.
  await person.press('Document', 'menuitem');
  await person.press('Design Options', 'menuitem');
  await person.press('Terrace', 'option');
  await person.press('Option');
  await person.sees('3 Option');
  await person.press('3 Option', 'option');
  // The palette grows with this button, which moves its title.
  await person.sees('Move into this option');
  const title = await (await page.waitForSelector('dialog h2'))?.boundingBox();
  if (title) {
    await page.mouse.move(title.x + 5, title.y + 5);
    await page.mouse.down();
    await page.mouse.move(title.x + 435, title.y + 5, { steps: 4 });
    await page.mouse.up();
  }
  // The second click doesn't wait for the first one.
  program.act('delay', { command: 'GetDesignOptions', ms: 1500 });
  for (const place of [{ x: 9.6, y: 2 }, WALL]) {
    await plan.click(place);
    await person.sees('The selection in the plan (1 element)');
    await person.press('Move into this option');
  }
  const moved = () => [...program.house.elements.values()].filter(({ option }) => option).length;
  await app.process.until('they belong to the option', () => moved() === 2);
  program.act('heal');

  for (const left of [1, 0]) {
    await person.press('Undo Move into Option');
    await app.process.until('one more is back', () => moved() === left);
  }
  await person.shortcut('Control', 'KeyZ');
  await page.waitForFunction(() => !document.body.innerText.includes('3 Option'));
  await person.shortcut('Control', 'KeyZ');
  await app.process.until('nothing is rated', () => rated().length === before);
});
