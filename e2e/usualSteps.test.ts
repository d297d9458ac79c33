import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { fieldsOf } from '../src/shared/read';
import { startArchicadSimulator } from '../src/simulators/archicad/startArchicadSimulator';
import { startRevitSimulator } from '../src/simulators/revit/startRevitSimulator';
import { saveDocumentFile } from '../src/simulators/rhino/documentFile';
import { seedState } from '../src/simulators/rhino/seed';
import { startRhinoSimulator } from '../src/simulators/rhino/startRhinoSimulator';
import type { App } from './driver/App';
import { openArchicadHouse } from './driver/openArchicadHouse';
import { openRevitHouse } from './driver/openRevitHouse';
import type { Person } from './driver/Person';
import { ShownPlan } from './driver/ShownPlan';
import { selectInArchicad } from './driver/selectInArchicad';
import { sharedApp } from './driver/sharedApp';

const WALL = { x: 7, y: 5 };

type Fields = Readonly<Record<string, unknown>>;

interface Work {
  readonly project: string;
  readonly program: { act(action: string, fields?: Fields): unknown };
  /** An action that prevents the program from accepting edits, with the fields that begin and end it. */
  readonly hindrance?: readonly [action: string, begins: Fields, ends: Fields];
  /** Label of a list beside the drawing. */
  readonly list: string;
  /** Selects something, so that the list appears. */
  begin?(plan: ShownPlan): Promise<void>;
  /** Returns the value chosen in the list, as stored by the program. */
  chosen(): unknown;
  /** Returns the number of elements. */
  count(): number;
  /** Types the shortcut of a tool and draws with typed values. */
  draw(app: App, plan: ShownPlan | null): Promise<void>;
}

async function drawWall(
  letters: Parameters<Person['key']>,
  { person }: App,
  plan: ShownPlan | null,
): Promise<void> {
  const { keyboard, mouse } = person.page;
  await person.key(...letters);
  await plan?.click({ x: 2, y: 2 });
  if (plan) await mouse.move(...plan.place({ x: 3, y: 2.5 }));
  await keyboard.type(`9'10 1/2"`);
  // The second Enter ends a chain of walls.
  await person.key('Enter', 'Enter', 'Escape', 'Escape');
}

async function openArchicad({ folder }: App): Promise<Work> {
  const project = join(folder, 'House.pln');
  const program = await startArchicadSimulator({ project });
  onTestFinished(() => program.stop());
  return {
    project,
    program,
    list: 'Layer',
    begin: (plan) => plan.click(WALL),
    chosen: () => [...program.house.elements.values()].find(({ id }) => id === 'IW-03')?.layerIndex,
    count: () => program.house.elements.size,
    draw: (app, plan) => drawWall(['w'], app, plan),
  };
}

async function openRevit({ folder, machine, person }: App): Promise<Work> {
  const project = join(folder, 'House.rvt');
  const program = await startRevitSimulator({ project, home: machine.home });
  onTestFinished(() => program.stop());
  return {
    project,
    program,
    list: 'Base Constraint',
    async begin(plan) {
      const select = async () => {
        await plan.click(WALL);
        return person.shown();
      };
      // The plan shows the wall again a moment after the undo. Until then, the click selects the floor below it.
      await expect.poll(select, { interval: 500 }).toContain('Walls (1)');
    },
    chosen: () => program.document.elements.get(program.idOf('IW-03'))?.level,
    count: () => program.document.elements.size,
    draw: (app, plan) => drawWall(['w', 'a'], app, plan),
  };
}

async function openRhino({ folder, machine }: App): Promise<Work> {
  const project = join(folder, 'House.3dm');
  await saveDocumentFile(project, seedState());
  const program = await startRhinoSimulator({ project, home: machine.home });
  onTestFinished(() => program.stop());
  return {
    project,
    program,
    hindrance: ['busy', { seconds: 600 }, { seconds: 0 }],
    list: 'Display mode',
    chosen: () => null,
    count: () => program.document.state.objects.size,
    draw: ({ person }) => person.page.keyboard.type('Line\n1,1\n4,1\n'),
  };
}

test.each([
  ['Archicad', openArchicad],
  ['Revit', openRevit],
  ['Rhino', openRhino],
] as const)(
  'in %s, the user can choose from a list, draw with typed values, undo, retry from a notification and continue to type',
  async (_program, open) => {
    const app = await sharedApp();
    const { person, process } = app;
    const { page } = person;
    await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
    await page.setViewport({ width: 1920, height: 1080 });
    const { project, program, list, begin, chosen, count, draw, hindrance } = await open(app);
    const [hinders, begins, ends] = hindrance ?? ['dialog', { title: 'Save As' }, { title: null }];
    await person.press(project.slice(project.lastIndexOf('/') + 1), 'treeitem');
    await person.sees(/^Live$/m);
    const plan = begin ? await ShownPlan.of(app, project) : null;
    const drawUntilCount = async (wanted: number) => {
      await draw(app, plan);
      await process.until(`there are ${wanted} elements`, () => count() === wanted);
    };
    /** Undoes the last edit, which may still be on its way to the program. */
    const undo = async (isUndone: () => boolean) => {
      // In Rhino, the choice from the list changes only the view, so there is no edit to undo.
      if (isUndone()) return;
      await person.shortcut('Control', 'KeyZ');
      await process.until('the edit is undone', isUndone);
      // Revit's editor undoes nothing while an edit is being applied.
      await page.waitForSelector('[aria-label="Quick access"] [aria-label=Undo]:disabled', { hidden: true });
    };

    let original: string | undefined;
    for (const byMouse of [true, false]) {
      const before = chosen();
      const elements = count();
      if (plan) await begin?.(plan);
      const field = await page.waitForSelector(`select[aria-label="${list}"]`);
      const shown = () => field?.evaluate((select) => (select as HTMLSelectElement).value);
      // After an undo, the list shows the old value until the element has been read from the program again.
      if (plan && original !== undefined) await expect.poll(shown).toBe(original);
      original = await shown();
      if (byMouse) await field?.click();
      else {
        await field?.focus();
        for (const key of ['ArrowDown', 'ArrowDown', 'Escape'] as const) await person.key(key);
        // An edit takes a moment to reach the program.
        await wait(1000);
        expect([await shown(), chosen()]).toEqual([original, before]);
        await person.key('ArrowDown');
      }
      await person.key('ArrowDown', 'Enter');
      if (plan) await process.until('the program has what was chosen', () => chosen() !== before);
      const wanted = chosen();
      const value = await shown();

      await drawUntilCount(elements + 1);
      expect(chosen()).toEqual(wanted);
      if (!plan) expect(await shown()).toBe(value);
      await undo(() => count() === elements);
      await undo(() => chosen() === before);

      program.act(hinders, begins);
      await draw(app, plan);
      const retry = await page.waitForSelector('::-p-aria([name="Retry"][role="button"])');
      const isOverDrawing = retry?.evaluate((button) => {
        const { x, y } = button.getBoundingClientRect();
        return document.elementsFromPoint(x, y).some((element) => element.matches('[data-drawing]'));
      });
      expect(await isOverDrawing).toBe(true);
      program.act(hinders, ends);
      if (byMouse) await retry?.click();
      else {
        await retry?.focus();
        await person.key('Enter');
      }
      await process.until('it is there now', () => count() === elements + 1);
      await drawUntilCount(elements + 2);
    }
  },
);

test('in Rhino, locked layers are protected, and outlines are drawn with the usual clicks and keys', async () => {
  const app = await sharedApp();
  const { person, process, machine } = app;
  const { keyboard, mouse } = person.page;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  const project = join(app.folder, 'House.3dm');
  await saveDocumentFile(project, seedState());
  const rhino = await startRhinoSimulator({ project, home: machine.home });
  onTestFinished(() => rhino.stop());
  rhino.act('layer', { name: 'Ground Floor::Walls', locked: true });
  const objects = () => [...rhino.document.state.objects.values()];
  const locked = rhino.document.state.layers.find((layer) => layer.locked)?.id;
  const walls = objects().filter(({ layer }) => layer === locked);
  await person.press('House.3dm', 'treeitem');
  await person.sees(/^Live$/m);
  const view = await person.page.waitForSelector('[data-rhino-view=Top]');
  const box = (await view?.boundingBox()) ?? expect.fail('there is no view from above');

  const deleteAll = async () => {
    await mouse.move(box.x + 3, box.y + 40);
    await mouse.down();
    await mouse.move(box.x + box.width - 3, box.y + box.height - 3, { steps: 3 });
    await mouse.up();
    await person.key('Delete');
    return objects().length;
  };
  // The model may not be drawn yet. Text dots have no lines by which they could be selected.
  await expect.poll(deleteAll, { timeout: 15_000, interval: 1000 }).toBeLessThan(walls.length + 9);
  expect(objects()).toEqual(expect.arrayContaining(walls));

  rhino.act('delete', { ids: objects().map(({ id }) => id) });
  await person.sees(/Rhino changed \d+ objects \(Delete\)/);
  // The lines disappear a moment later. Until then, clicks snap to them.
  await wait(1000);
  const click = (x: number, y: number, button: 'left' | 'right' = 'left') =>
    mouse.click(box.x + box.width / 2 + x, box.y + box.height / 2 + y, { button });
  const drawn = async () => {
    await process.until('Rhino has the polyline', () => objects().length > 0);
    const [polyline] = objects();
    rhino.act('delete', { ids: [polyline?.id] });
    return polyline?.shape.kind === 'curve' ? polyline.shape.points : [];
  };
  await keyboard.type('polyline\n');
  await click(-60, 60);
  await click(60, 60);
  await click(0, 0);
  await person.shortcut('Control', 'KeyZ');
  await click(60, -60);
  await click(-57, 58);
  const outline = await drawn();
  expect(outline).toHaveLength(4);
  expect(outline[3]).toEqual(outline[0]);

  await keyboard.type('polyline\n');
  await click(-60, 60);
  await keyboard.down('Shift');
  await click(60, 56);
  // A double click picks one point.
  await click(60, 56);
  await keyboard.up('Shift');
  await click(60, 56, 'right');
  const [from, to, ...others] = await drawn();
  expect(others).toEqual([]);
  expect(to?.[1]).toBe(from?.[1]);

  await keyboard.type('box\n');
  await click(-60, 60);
  await click(60, -60);
  await click(0, 0);
  await person.sees('Click in another view, or type the distance.');
  await keyboard.type('3000\n');
  await process.until('Rhino has the box', () => objects().length > 0);
});

test('in Revit, shortcuts apply to what was selected, pins protect elements, and each Ctrl+Z undoes a step', async () => {
  const { app, person, revit, plan } = await openRevitHouse({ app: await sharedApp() });
  const { elements } = revit.document;
  const door = revit.idOf('D-01');
  const wall = revit.idOf('IW-03');
  const isApplied = () => expect.poll(() => person.shown()).not.toContain('Applying in Revit');
  await plan.click({ x: 5, y: 8.2 });
  await person.key('KeyD', 'KeyE');
  await plan.click(WALL);
  await app.process.until('the door is gone', () => !elements.has(door));
  await isApplied();
  await person.key('KeyP', 'KeyN');
  await plan.click({ x: -3, y: -3 });
  await app.process.until('the wall is pinned', () => elements.get(wall)?.pinned === true);
  await isApplied();

  await plan.click(WALL);
  await person.key('Delete');
  await person.sees('1 element is pinned and was not deleted. Unpin first (UP).');
  await person.shortcut('Control', 'KeyZ', 'KeyZ');
  await app.process.until('both steps are undone', () => elements.has(door) && !elements.get(wall)?.pinned);

  await person.key('Escape', 'KeyC', 'KeyM');
  await person.sees('Click to place');
  await plan.click({ x: -2, y: 4 });
  await expect.poll(() => [...elements.values()].at(-1)?.category).toBe('OST_Furniture');
});

test('in Archicad, a tool draws what was picked up, and all new elements are selected when it ends', async () => {
  const { app, person, archicad, plan } = await openArchicadHouse({ app: await sharedApp() });
  const elements = () => [...archicad.house.elements.values()];
  const sofa = elements().find(({ details }) => fieldsOf(details.libPart).name === 'Sofa');
  await selectInArchicad(person, archicad, [sofa?.guid ?? '']);
  await person.press('Pick Up Parameters');
  await person.sees('Picked up the object’s settings');
  const before = elements().length;
  await person.press('Object');
  for (const [index, x] of [-3, 0].entries()) {
    await plan.click({ x, y: -6 });
    if (index === 0) await app.process.until('it is there', () => elements().length === before + 1);
  }
  await person.key('Escape');
  await app.process.until('both are selected', () => archicad.house.selection.size === 2);
  const size = { x: 2.4, y: 0.95 };
  for (const { details } of elements().slice(before)) {
    expect(details).toMatchObject({ libPart: { name: 'Sofa' }, dimensions: size });
  }
});
