import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { tapirCall } from '../src/main/archicad/bridge';
import { contentOf } from '../src/main/archicad/edits/simulated/undoAndRedo';
import { roundTo } from '../src/shared/geometry/roundTo';
import { startArchicadSimulator } from '../src/simulators/archicad/startArchicadSimulator';
import { saveDocumentFile } from '../src/simulators/rhino/documentFile';
import { seedState } from '../src/simulators/rhino/seed';
import { startRhinoSimulator } from '../src/simulators/rhino/startRhinoSimulator';
import type { App } from './driver/App';
import { openRevitHouse } from './driver/openRevitHouse';
import { ShownPlan } from './driver/ShownPlan';
import { selectInArchicad } from './driver/selectInArchicad';
import { sharedApp } from './driver/sharedApp';

interface Command {
  /** Selected elements. */
  readonly ids: readonly string[];
  run(): Promise<unknown>;
  /** Elements that the command changes, if they aren't the selected ones. */
  readonly changes?: readonly string[];
  /** Runs before the command is undone. */
  after?(): Promise<unknown>;
}

/** Contents of a simulated program: the JSON of each element, keyed by its id and a number for its copies. */
type Content = ReadonlyMap<string, string>;

/** Returns the ids of all elements that differ. */
const changedIn = (before: Content, after: Content) => {
  const keys = [...new Set([...before.keys(), ...after.keys()])];
  return [
    ...new Set(keys.filter((key) => before.get(key) !== after.get(key)).map((key) => key.split('/')[0])),
  ];
};

async function openFolder(): Promise<App> {
  const app = await sharedApp();
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  await app.person.page.setViewport({ width: 2000, height: 1200 });
  return app;
}

/** Returns the JSON of a value without rounding errors and without the number of its last change. */
const jsonOf = (value: unknown) =>
  JSON.stringify(value, (key, part: unknown) => {
    if (key === 'version') return undefined;
    return typeof part === 'number' ? roundTo(part, 5) : part;
  });

interface Program {
  select(ids: readonly string[]): Promise<unknown>;
  content(): Content;
}

/** Runs each command and undoes it. Only the given elements may change, and undo must restore everything. */
async function testCommands(
  { person, process }: App,
  { select, content }: Program,
  commands: Readonly<Record<string, Command>>,
): Promise<void> {
  for (const [name, { ids, run, changes = ids, after }] of Object.entries(commands)) {
    const before = content();
    await select(ids);
    await run();
    await process.until(`${name} has an effect`, () => changedIn(before, content()).length > 0);
    await person.page.waitForFunction(() => !document.body.innerText.includes('Sending to '));
    expect.soft(changedIn(before, content()).sort(), name).toEqual([...changes].sort());
    await after?.();
    // Revit's editor undoes nothing while an edit is being applied.
    await person.page.waitForSelector('[aria-label="Quick access"] [aria-label=Undo]:disabled', {
      hidden: true,
    });
    await person.shortcut('Control', 'KeyZ');
    await process.until(`${name} is undone`, () => changedIn(before, content()).length === 0);
  }
}

test('in Archicad, commands change each selected element once, and none that the user can’t see', async () => {
  const app = await openFolder();
  const { person, process } = app;
  const { page } = person;
  const project = join(app.folder, 'House.pln');
  const archicad = await startArchicadSimulator({ project });
  onTestFinished(() => archicad.stop());
  const { house } = archicad;
  const names = new Map([...house.elements.values()].map(({ guid, id }) => [guid, id]));
  const group = ['F-02', 'F-03'];
  const elements = [...names]
    .filter(([, id]) => group.includes(id))
    .map(([guid]) => ({ elementId: { guid } }));
  await tapirCall(archicad.port, 'CreateGroups', { elementGroups: [{ elements }] });
  await person.press('House.pln', 'treeitem');
  await person.sees(/^Live$/m);
  await page.waitForSelector('canvas[aria-label^="Floor plan of"]');

  const choose = async (menu: string, command: string) => {
    await person.press('Edit', 'menuitem');
    await page.locator(`::-p-aria([name="${menu}"][role="menuitem"])`).hover();
    await person.press(command, 'menuitem');
  };
  const arranges = (menu: string, command: string) => ({
    run: () => choose(menu, command),
    async after() {
      await choose(menu, command);
      await person.sees('the selection is already in line.');
    },
  });
  const toggleFurniture = async () => {
    await page.locator('button[title^="Layers hidden in this tab only"]').click();
    await person.press('Interior - Furniture', 'menuitemcheckbox');
    await person.key('Escape');
  };
  const program: Program = {
    select: (ids) => selectInArchicad(person, archicad, ids),
    content() {
      const { elements: texts, project: others } = contentOf(house, new Set(house.elements.keys()));
      const byId = texts.map((text) => {
        const { guid } = JSON.parse(text);
        return [`${names.get(guid) ?? 'new'}/${guid}`, text] as const;
      });
      return new Map([...byId, ['project', others.join()]]);
    },
  };
  await testCommands(app, program, {
    'Align Right': {
      ids: ['AW-03', 'W-04', 'W-05', 'C-02'],
      changes: ['C-02'],
      ...arranges('Align', 'Right'),
    },
    'Align Top with a group': { ids: [...group, 'IW-03'], changes: group, ...arranges('Align', 'Top') },
    'Distribute Horizontally': {
      ids: ['AW-04', 'W-07', 'IW-01', 'D-03', 'D-04', 'IW-03'],
      changes: ['IW-01'],
      ...arranges('Distribute', 'Horizontally'),
    },
    'Quick Rotate after a layer is hidden': {
      ids: ['IW-02', 'D-02', 'F-04'],
      changes: ['IW-02'],
      async run() {
        await toggleFurniture();
        await person.sees('All Selected: 2');
        await person.shortcut('Control', 'KeyR');
      },
      after: toggleFurniture,
    },
    'Bring to Front': {
      ids: ['IW-02', 'D-02', 'C-01'],
      run: () => choose('Display Order', 'Bring to Front'),
    },
    Lock: { ids: ['IW-02', 'D-02', 'C-01'], run: () => choose('Locking', 'Lock') },
    Group: { ids: ['IW-02', 'IW-03', 'C-01'], run: () => choose('Groups', 'Group') },
    'a height': {
      ids: ['IW-02', 'IW-03'],
      run: async () => {
        await person.fill('Height', '2500');
        await person.key('Enter');
      },
    },
    'the structure': {
      ids: ['IW-01', 'IW-02', 'AW-04'],
      changes: ['AW-04'],
      run: () => page.locator('select[aria-label="Structure"]').fill('Basic'),
    },
    'an emptied text': {
      ids: ['C-01', 'C-02'],
      run: async () => {
        await page.locator('input[aria-label="Element ID"]').click();
        await person.key('Backspace', 'Enter');
      },
    },
  });

  const before = program.content();
  await program.select(['IW-02', 'D-02']);
  await page.locator('::-p-aria([name="1. Upper Floor"][role="treeitem"])').click({ count: 2 });
  await page.waitForSelector('canvas[aria-label="Floor plan of Upper Floor"]');
  await person.press('Edit', 'menuitem');
  await person.press('Delete', 'menuitem');
  await person.sees('2 elements on “Ground Floor”');
  await person.press('Delete');
  await process.until('they are deleted', () => changedIn(before, program.content()).length > 0);
  expect(changedIn(before, program.content()).sort()).toEqual(['D-02', 'IW-02']);
});

test('in Revit, a wall takes its doors along once, and other commands change each selected element', async () => {
  const { app, person, project, revit } = await openRevitHouse({ app: await sharedApp() });
  const { page } = person;
  await page.setViewport({ width: 2000, height: 1200 });
  await page.waitForSelector('[aria-label="Properties"]');
  const plan = await ShownPlan.of(app, project);
  const { document } = revit;
  const marks = new Map([...document.elements.values()].map(({ id, values }) => [id, values.ALL_MODEL_MARK]));
  const inDialog = async (text: string) => {
    await page.waitForSelector('[role=dialog] input');
    await page.keyboard.type(text);
    await person.key('Enter');
    await page.waitForSelector('[role=dialog]', { hidden: true });
  };
  const type = async (name: string, text: string) => {
    await person.fill(name, text);
    await person.key('Enter');
  };
  const program: Program = {
    async select(ids) {
      await person.press('Manage', 'tab');
      await person.press('Select by ID');
      await inDialog(ids.map((id) => revit.idOf(id)).join());
      await person.sees(`(${ids.length})`);
    },
    content: () =>
      new Map([
        ...[...document.elements.values()].map(
          (element) => [`${marks.get(element.id) ?? element.name}/${element.id}`, jsonOf(element)] as const,
        ),
        ['types', jsonOf(document.types)],
      ]),
  };
  await testCommands(app, program, {
    Move: {
      ids: ['IW-02', 'D-02'],
      changes: ['IW-02'],
      async run() {
        await person.key('KeyM', 'KeyV');
        await plan.click({ x: 2, y: 2 });
        await page.mouse.move(...plan.place({ x: 3, y: 2 }));
        await page.keyboard.type('500');
        await person.key('Enter');
      },
    },
    Rotate: {
      ids: ['IW-02', 'D-02'],
      changes: ['IW-02'],
      async run() {
        await person.key('KeyR', 'KeyO');
        await inDialog('90');
      },
    },
    Pin: { ids: ['IW-02', 'D-02', 'C-01'], run: () => person.key('KeyP', 'KeyN') },
    'a value of one category': {
      ids: ['IW-02', 'IW-03', 'C-01'],
      changes: ['IW-02', 'IW-03'],
      run: () => type('Base Offset (Walls)', '100'),
    },
    'an emptied text': {
      ids: ['IW-02', 'D-02'],
      async run() {
        await page.locator('input[aria-label="Mark"]').click();
        await person.key('Backspace', 'Enter');
      },
    },
    Delete: { ids: ['IW-02', 'D-02'], run: () => person.key('Delete') },
  });
});

test('in Rhino, commands keep what differs between the selected objects', async () => {
  const app = await openFolder();
  const { person, machine } = app;
  const { page } = person;
  const project = join(app.folder, 'House.3dm');
  await saveDocumentFile(project, seedState());
  const rhino = await startRhinoSimulator({ project, home: machine.home });
  onTestFinished(() => rhino.stop());
  const { document } = rhino;
  rhino.act('set', { ids: ['C-01'], color: [200, 0, 0] });
  rhino.act('set', { ids: ['C-01', 'C-02'], color_source: 'layer' });
  rhino.act('run', { op: 'rh.usertext', ids: [rhino.idOf('C-01')], set: { Fire: 'F90' } });
  await person.press('House.3dm', 'treeitem');
  await person.sees(/^Live$/m);

  const command = (text: string) => async () => {
    await page.locator('::-p-aria([name="Command"][role="textbox"])').click();
    await page.keyboard.type(`${text}\n`);
  };
  const ids = ['C-01', 'C-02'];
  const names = new Map([...document.state.objects.values()].map(({ id, name }) => [id, name]));
  const program: Program = {
    async select(names) {
      rhino.act('select', { ids: names });
      await person.sees(`${document.selection.length} selected`);
    },
    content() {
      const { objects, ...others } = document.state;
      return new Map([
        ...[...objects.values()].map(
          (thing) => [`${names.get(thing.id)}/${thing.id}`, jsonOf(thing)] as const,
        ),
        ['document', jsonOf(others)],
      ]);
    },
  };
  await testCommands(app, program, {
    Move: { ids, run: command('move\n0,0\n1000,0') },
    Lock: { ids, run: command('lock') },
    Delete: { ids, run: command('delete') },
    'custom colours': {
      ids,
      run: () => page.locator('select[aria-label="Display Color"]').fill('object'),
      async after() {
        const { object_color } = document.state.objects.get(rhino.idOf('C-01'))?.attributes ?? {};
        expect(object_color).toEqual([200, 0, 0]);
      },
    },
    'an emptied name': {
      ids,
      async run() {
        await page.locator('input[aria-label="Name"]').click();
        await person.key('Backspace', 'Enter');
      },
    },
    'a new key': {
      ids,
      changes: ['C-02'],
      async run() {
        await person.press('Attribute User Text', 'tab');
        await person.press('Add a key');
        await page.keyboard.type('Fire\n');
      },
      // Escape leaves the field of the new text, where Ctrl+Z would only undo the typing.
      after: () => person.key('Escape'),
    },
  });
});
