import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { saveDocumentFile } from '../src/simulators/rhino/documentFile';
import { objectRecord } from '../src/simulators/rhino/records';
import { seedState } from '../src/simulators/rhino/seed';
import { type RhinoSimulator, startRhinoSimulator } from '../src/simulators/rhino/startRhinoSimulator';
import { App } from './driver/App';
import { beginCircleOnMidpoint } from './driver/beginCircleOnMidpoint';

/** The tests form one working session, in which a colleague changes the same model in Rhino. */
let app: App;
let rhino: RhinoSimulator;
beforeAll(async () => {
  app = await App.start();
  const { person, machine } = app;
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  const project = join(machine.home, 'Harbour House', 'House.3dm');
  await saveDocumentFile(project, { ...seedState(), objects: new Map() });
  rhino = await startRhinoSimulator({ project, home: machine.home });
  rhino.act('draw', { kind: 'line', from: [0, 0, 0], to: [10_000, 0, 0], name: 'Axis' });
  rhino.act('save');
  await person.press('House.3dm', 'treeitem');
  await person.sees(/^Live$/m);
});
afterAll(async () => {
  await app?.end();
  await rhino?.stop();
});

const objects = () => [...rhino.document.state.objects.values()];

/** Returns the centre of an object in metres. */
function centerOf(id: string | undefined) {
  const { state } = rhino.document;
  const thing = state.objects.get(id ?? '');
  const [low, high] = (thing && objectRecord(state, thing).bounds) ?? [];
  return low?.map((value, axis) =>
    Number((((value + (high?.[axis] ?? 0)) / 2) * state.units.scale).toFixed(3)),
  );
}

/** Draws a circle with the pointer on the midpoint of the first line, and returns its centre in metres. */
async function drawOnMidpoint(): Promise<unknown> {
  const { person, process } = app;
  const { page } = person;
  const known = new Set(objects().map(({ id }) => id));
  const [line = ''] = known;
  await page.locator('::-p-aria([name="Command"][role="textbox"])').click();
  await beginCircleOnMidpoint(person, rhino, line);
  await page.keyboard.type('1\n');
  const drawn = () => objects().find(({ id }) => !known.has(id));
  await process.until('Rhino has the circle', () => drawn() !== undefined);
  const center = centerOf(drawn()?.id);
  rhino.act('delete', { ids: [drawn()?.id] });
  return center;
}

test.each<[change: string, colleague: (line: string) => unknown, center: readonly number[]]>([
  ['moved the line', (line) => rhino.act('move', { ids: [line], by: [0, 4, 0] }), [5, 4, 0]],
  ['reopened the model without saving', () => rhino.act('restart'), [5, 0, 0]],
  ['changed the unit to metres', () => rhino.act('units', { name: 'Meters', scale: 1 }), [5, 0, 0]],
  [
    'changed the unit to centimetres',
    () => rhino.act('units', { name: 'Centimeters', scale: 0.01 }),
    [5, 0, 0],
  ],
])(
  'a circle is drawn where the user sees it after a colleague has %s',
  async (_change, colleague, center) => {
    await drawOnMidpoint();
    const [line] = objects();
    await colleague(line?.id ?? '');
    await wait(500);
    expect(centerOf(objects()[0]?.id)).toEqual(center);
    expect(await drawOnMidpoint()).toEqual(center);
  },
);

test('an object that a colleague moves between the two points of a move is moved only once', async () => {
  const { person } = app;
  const [line] = objects();
  const before = centerOf(line?.id) ?? [];
  rhino.act('select', { ids: [line?.id] });
  await person.sees('1 selected');
  await person.page.keyboard.type('move\n0,0\n');
  await person.sees('Point to move to:');
  rhino.act('move', { ids: [line?.id], by: [0, 2, 0] });
  await person.sees('Rhino changed 1 object (Move)');
  await person.page.keyboard.type('w0,1\n');
  await person.sees('Move: changed in Rhino since you started. Try again.');
  expect(centerOf(line?.id)).toEqual([before[0], (before[1] ?? 0) + 2, before[2]]);
});

test('an object that a colleague moves before the user selects it can be moved', async () => {
  const { person, process } = app;
  const [line] = objects();
  const [x = 0, ...others] = centerOf(line?.id) ?? [];
  // Clears the selection.
  await person.key('Escape');
  await person.page.keyboard.type('move\n');
  await person.sees('Select objects to move');
  rhino.act('move', { ids: [line?.id], by: [2, 0, 0] });
  rhino.act('select', { ids: [line?.id] });
  await person.sees('1 selected');
  // The tab shows the new position a moment later.
  await wait(500);
  await person.page.keyboard.type('\n0,0\n100,0\n');
  await process.until('Rhino has moved it again', () => centerOf(line?.id)?.[0] === x + 3);
  expect(centerOf(line?.id)).toEqual([x + 3, ...others]);
});

test('a line that is drawn while Rhino opens the model again is created', async () => {
  const { person, process } = app;
  // Otherwise the model would return to the unit of its file, which cancels the command.
  rhino.act('save');
  await person.page.locator('::-p-aria([name="Command"][role="textbox"])').click();
  await person.page.keyboard.type('line\n0,0\n');
  rhino.act('restart');
  const { size } = rhino.document.state.objects;
  await person.page.keyboard.type('1000,1000\n');
  await process.until('Rhino has the line', () => rhino.document.state.objects.size === size + 1);
});
