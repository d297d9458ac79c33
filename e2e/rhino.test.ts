import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, expect, test } from 'vitest';
import { saveDocumentFile } from '../src/simulators/rhino/documentFile';
import { objectRecord } from '../src/simulators/rhino/records';
import { seedState } from '../src/simulators/rhino/seed';
import { type RhinoSimulator, startRhinoSimulator } from '../src/simulators/rhino/startRhinoSimulator';
import type { Thing } from '../src/simulators/rhino/state';
import type { App } from './driver/App';
import { beginCircleOnMidpoint } from './driver/beginCircleOnMidpoint';
import { sharedApp } from './driver/sharedApp';

let rhino: RhinoSimulator | undefined;
afterEach(async () => {
  await rhino?.stop();
  rhino = undefined;
});

/** Opens a model without objects in the simulated Rhino and in the app. */
async function openEmptyModel({ folder, machine, person }: App): Promise<RhinoSimulator> {
  const project = join(folder, 'House.3dm');
  await saveDocumentFile(project, { ...seedState(), objects: new Map() });
  rhino = await startRhinoSimulator({ project, home: machine.home });
  await person.press('House.3dm', 'treeitem');
  await person.sees(/^Live$/m);
  return rhino;
}

test('a Rhino document is read from its file, or from Rhino while it is open there', async () => {
  const app = await sharedApp();
  const { home } = app.machine;
  const { page } = app.person;
  const path = join(home, 'House.3dm');
  await saveDocumentFile(path, seedState());

  const open = () =>
    page.evaluate(async (document) => {
      const read = await dolva.rhino.read(document);
      const model = await dolva.models.prepare(document);
      const { state, message } = await dolva.models.watchRhino(document);
      return {
        tier: read.status === 'ready' ? read.package.tier : read.message,
        status: model.status,
        path: model.path,
        state,
        message,
      };
    }, path);
  expect(await open()).toMatchObject({
    tier: 'file',
    status: 'ready',
    path: expect.stringMatching(/model\.v2\.glb$/),
    state: 'offline',
  });

  rhino = await startRhinoSimulator({ project: path, home });
  expect(await open()).toMatchObject({
    tier: 'live',
    status: 'ready',
    path: expect.stringMatching(/model\.glb$/),
    state: 'live',
  });
  const column = rhino.idOf('C-01');
  const patch = await page.evaluate(
    async (document, id) => {
      const changed = new Promise((resolve) => dolva.models.onRhinoPatch(resolve));
      const operations = [{ op: 'rh.delete', ids: [id] }] as const;
      await dolva.rhino.ops(document, { key: 'a', label: 'Delete', operations });
      await changed;
      return dolva.models.patchRhino3D(document);
    },
    path,
    column,
  );
  expect(patch).toMatchObject({ status: 'ready', removed: [column] });
});

test('a document shows its saved file, follows Rhino while it is open there, and works again after Rhino restarts', async () => {
  const app = await sharedApp();
  const { person, process, machine } = app;
  const { page } = person;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  const project = join(app.folder, 'House.3dm');
  await saveDocumentFile(project, seedState());
  await person.press('House.3dm', 'treeitem');
  await person.sees('Showing the saved file. Rhino 8 is not installed on this computer.');

  /** Draws a selection box around everything in the top view, and checks what is then selected in Rhino. */
  const selects = async ({ document }: RhinoSimulator, isWanted: (thing: Thing) => boolean) => {
    const wanted = [...document.state.objects.values()].filter(isWanted).map(({ id }) => id);
    const view = await page.waitForSelector('[data-rhino-view=Top]');
    const selectAll = async () => {
      const box = await view?.boundingBox();
      if (!box) throw new Error('There is no view from above.');
      await page.mouse.move(box.x + 3, box.y + 40);
      await page.mouse.down();
      await page.mouse.move(box.x + box.width - 3, box.y + box.height - 3, { steps: 3 });
      await page.mouse.up();
      await wait(300);
      return new Set(document.selection);
    };
    await expect.poll(selectAll, { timeout: 15_000 }).toEqual(new Set(wanted));
  };
  const openInRhino = async () => {
    rhino = await startRhinoSimulator({ project, home: machine.home });
    await person.sees(/^Live$/m);
    return rhino;
  };
  // Text dots have no lines by which they could be selected.
  const isDrawn = ({ shape }: Thing) => shape.kind !== 'dot';

  // This note appears once the model is loaded, and moves the views with the title that is double-clicked
  // next.
  await person.sees('which only Rhino can draw');
  const title = page.locator('::-p-aria([name="Front"][role="button"])');
  await title.click({ count: 2 });
  await page.waitForSelector('[data-rhino-view=Top]', { hidden: true });
  await title.click({ count: 2 });

  const first = await openInRhino();
  await selects(first, isDrawn);
  first.act('move', { ids: ['C-01'], by: [100, 0, 0] });
  first.act('layer', { name: 'Ground Floor::Walls', visible: false });
  const hidden = first.document.state.layers.find(({ name }) => name === 'Walls')?.id;
  const isInSight = (thing: Thing) => isDrawn(thing) && thing.name !== 'C-01' && thing.layer !== hidden;
  await selects(first, isInSight);

  // In the saved file, and therefore in the next Rhino, the column is at its original position.
  first.act('close');
  await first.stop();
  await person.sees('Not live');
  const next = await openInRhino();
  await selects(next, isDrawn);
  // The second press comes while Rhino is still deleting the objects.
  next.act('delay', { command: 'ops', ms: 300, times: 1 });
  await person.key('Delete', 'Delete');
  await process.until('Rhino has deleted it all', () => next.document.state.objects.size < 9);
  expect(next.requests.filter(({ command }) => command === 'ops')).toHaveLength(1);
});

test('commands can be typed, clicks snap to objects, and handles move the selection', async () => {
  const app = await sharedApp();
  const { person, process } = app;
  const { page } = person;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  const program = await openEmptyModel(app);
  const { document } = program;

  const known = new Set<string>();
  const drawn = async () => {
    const find = () => [...document.state.objects.values()].find(({ id }) => !known.has(id));
    await process.until('Rhino has drawn it', () => find() !== undefined);
    const { id = '' } = find() ?? {};
    known.add(id);
    return id;
  };
  const boundsOf = (id: string) => {
    const thing = document.state.objects.get(id);
    return thing && objectRecord(document.state, thing).bounds;
  };
  await page.locator('::-p-aria([name="Command"][role="textbox"])').click();
  await page.keyboard.type('line\n0,-30000\n10000, -30000\n');
  const line = await drawn();

  const { x: middle, y: across } = await beginCircleOnMidpoint(person, program, line);
  await page.keyboard.type('500\n');
  expect(boundsOf(await drawn())).toEqual([
    [4500, -30500, 0],
    [5500, -29500, 0],
  ]);

  // A click on a line doesn't wait long for the exact point.
  program.act('delay', { command: 'closest', ms: 4000, times: 1 });
  await page.keyboard.type('line ');
  await page.mouse.click(middle + 60, across);
  await person.sees('Rhino did not return the exact point');
  await page.keyboard.type('0,-20000\n');
  expect(boundsOf(await drawn())).toEqual([
    [0, -30_000, 0],
    [expect.any(Number), -20_000, 0],
  ]);

  await page.waitForSelector('[data-rhino-tool=""]');
  await page.keyboard.type('delete the old line\n');
  await person.sees('Run “delete the old line” as a command?');
  const drag = async (x: number, y: number, meanwhile?: () => Promise<void>) => {
    await page.mouse.move(middle + 96, across);
    await page.mouse.down();
    await page.mouse.move(middle + 96 + x, across + y, { steps: 3 });
    await meanwhile?.();
    await page.mouse.up();
  };
  // A click that slips moves nothing.
  await drag(7, 0);
  // Undo cancels the drag and leaves the last step alone.
  const { counter } = document;
  await drag(30, 20, () => person.shortcut('Control', 'z'));
  // A drag doesn't move an object that was selected in Rhino meanwhile.
  const select = async (id?: string) => {
    rhino?.act('select', { ids: [id] });
    await wait(500);
  };
  await drag(30, 20, () => select([...known].at(-1)));
  await person.sees('Transform: the selection has changed in Rhino.');
  await select(line);
  expect(document.counter).toBe(counter);
  program.act('delay', { command: 'ops', ms: 1000, times: 1 });
  const moves = () => rhino?.requests.filter(({ command }) => command === 'ops').length;
  const before = moves() ?? 0;
  await drag(30, 20);
  // Rhino is still moving the line, so a second drag would begin at the old position.
  await drag(30, 20);
  await process.until('Rhino has moved the line', () => (boundsOf(line)?.[0][0] ?? 0) > 100);
  await wait(300);
  expect(moves()).toBe(before + 1);
  expect(boundsOf(line)?.map((corner) => corner[1])).toEqual([-30_000, -30_000]);
});

test('a click on a shaded box selects it, and not an edge close behind its face', async () => {
  const app = await sharedApp();
  const { person } = app;
  const { page } = person;
  await app.openFolderWith({});
  const { document } = await openEmptyModel(app);

  // A corner of the inner box is in the centre of the view from above.
  await page.locator('::-p-aria([name="Command"][role="textbox"])').click();
  await page.keyboard.type('box\n-5000,-5000\n5000,5000\n3000\n');
  await expect.poll(() => document.state.objects.size).toBe(1);
  await page.keyboard.type('box\n0,0\n1000,1000\n2900\n');
  await expect.poll(() => document.state.objects.size).toBe(2);
  await person.press('Top display mode');
  await person.press('Shaded', 'menuitemcheckbox');
  const [outer] = document.state.objects.keys();
  const select = async () => {
    await page.locator('[data-rhino-view=Top]').click();
    return [...document.selection];
  };
  // The first click may only close the menu.
  await expect.poll(select).toEqual([outer]);
});
