import { basename, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { isRecord } from '../src/shared/isRecord';
import { startArchicadSimulator } from '../src/simulators/archicad/startArchicadSimulator';
import { placedPoint } from '../src/simulators/house/placedBuilding';
import { startRevitSimulator } from '../src/simulators/revit/startRevitSimulator';
import { objectRecord } from '../src/simulators/rhino/records';
import { startRhinoSimulator } from '../src/simulators/rhino/startRhinoSimulator';
import { App } from './driver/App';
import { callTool } from './driver/callTool';
import { ShownPlan } from './driver/ShownPlan';

const DEGREES = 37;
const placement = { x: 400_123, y: 5_300_457, angle: (DEGREES * Math.PI) / 180 };
/** Returns a point given in the coordinates of the house. */
const inHouse = (x: number, y: number) => placedPoint({ x, y }, placement);

async function openSite(name: string) {
  const app = await App.start();
  onTestFinished(() => app.end());
  await app.openFolderWith({ 'notes.txt': 'Ask about the stairs' });
  await app.person.page.setViewport({ width: 1800, height: 1100 });
  return { app, project: join(app.machine.home, 'Harbour House', name) };
}

/** Draws a wall in the garden with two clicks that are only roughly parallel to the house. */
async function drawWall(plan: ShownPlan, app: App): Promise<void> {
  await plan.click(inHouse(-3, -6));
  await app.person.page.mouse.move(...plan.place(inHouse(1, -6.05)));
  await plan.click(inHouse(3, -6.08));
}

/** Draws a section of the model through a column, at the place that the index tells, and checks what it shows. */
async function agentFindsColumn(app: App, model: string): Promise<void> {
  await app.write(`Count the elements of ${basename(model)}`);
  await app.person.press('Index this project’s models');
  const sql = `SELECT native_id, miny, maxy FROM entities JOIN geometry USING (eid)
    WHERE name = 'C-01'`;
  const column = async () => (await callTool(app, 'model_query', { model, sql })).rows?.[0];
  await expect.poll(column, { timeout: 20_000 }).toBeDefined();
  const { native_id = '', miny = 0, maxy = 0 } = (await column()) ?? {};

  const { levels, frame_origin = [0, 0, 0] } =
    (await callTool(app, 'look_at_model', { model, shots: [{ view: 'plan' }] })).model ?? {};
  expect(levels?.slice(0, 2).map(({ elevation }) => elevation)).toEqual([0, 2.9]);
  const y = (Number(miny) + Number(maxy)) / 2 - frame_origin[1];
  const section = { view: 'section', section: { y }, show_only: [native_id] };
  const { shots } = await callTool(app, 'look_at_model', { model, shots: [section] });
  expect(shots).toMatchObject([{ elements: [{ name: 'C-01' }] }]);
}

const directionOf = (a: unknown, b: unknown): number => {
  if (!isRecord(a) || !isRecord(b)) return Number.NaN;
  return (Math.atan2(Number(b.y) - Number(a.y), Number(b.x) - Number(a.x)) * 180) / Math.PI;
};

test('a wall drawn along a turned house in Archicad is parallel to it, and the agent finds elements by their place in the project', async () => {
  const { app, project } = await openSite('House.pln');
  const archicad = await startArchicadSimulator({ project, placement });
  onTestFinished(() => archicad.stop());
  const { person } = app;
  await person.press('House.pln', 'treeitem');
  await person.sees('Live');
  const plan = await ShownPlan.of(app, project);
  const before = archicad.house.elements.size;
  await person.press('Wall');
  await person.sees('Enter First Node of Wall');
  await drawWall(plan, app);
  await person.key('Enter');
  await app.process.until('Archicad has the wall', () => archicad.house.elements.size > before);
  const wall = [...archicad.house.elements.values()].findLast(({ type }) => type === 'Wall')?.details;
  expect(directionOf(wall?.begCoordinate, wall?.endCoordinate)).toBeCloseTo(DEGREES, 2);
  await agentFindsColumn(app, project);
}, 120_000);

test('a wall drawn along a turned house in Revit is parallel to it', async () => {
  const { app, project } = await openSite('House.rvt');
  const revit = await startRevitSimulator({ project, home: app.machine.home, placement });
  onTestFinished(() => revit.stop());
  const { person } = app;
  await person.press('House.rvt', 'treeitem');
  await person.sees(/^Live$/m);
  const plan = await ShownPlan.of(app, project);
  const before = revit.document.elements.size;
  await person.key('KeyW', 'KeyA');
  await drawWall(plan, app);
  await app.process.until('Revit has the wall', () => revit.document.elements.size > before);
  const shape = [...revit.document.elements.values()].findLast(
    ({ category }) => category === 'OST_Walls',
  )?.shape;
  expect(shape?.kind === 'wall' && directionOf(shape.a, shape.b)).toBeCloseTo(DEGREES, 2);
});

test('a line drawn in each view of Rhino is near the house, and the agent finds elements by their place in the project', async () => {
  const { app, project } = await openSite('House.3dm');
  const rhino = await startRhinoSimulator({ project, home: app.machine.home, placement });
  onTestFinished(() => rhino.stop());
  const { person } = app;
  const { page } = person;
  const { document } = rhino;
  await person.press('House.3dm', 'treeitem');
  await person.sees(/^Live$/m);
  // The pointer has a position only once the model is loaded.
  const top = await page.waitForSelector('[data-rhino-view=Top]');
  const pointsAtSite = async () => {
    await top?.hover();
    return (await person.shown()).includes('x 4001');
  };
  await expect.poll(pointsAtSite, { timeout: 15_000 }).toBe(true);
  const known = new Set(document.state.objects.keys());
  const center = inHouse(6, 4);
  for (const name of ['Top', 'Perspective', 'Front', 'Right']) {
    const view = await page.waitForSelector(`[data-rhino-view=${name}]`);
    const box = await view?.boundingBox();
    if (!box) throw new Error(`There is no view ${name}.`);
    await page.locator('::-p-aria([name="Command"][role="textbox"])').click();
    await page.keyboard.type('line\n');
    await page.mouse.click(box.x + box.width * 0.2, box.y + box.height * 0.8);
    await page.mouse.move(box.x + box.width * 0.3, box.y + box.height * 0.8);
    await page.mouse.click(box.x + box.width * 0.35, box.y + box.height * 0.85);
    const find = () => [...document.state.objects.values()].find(({ id }) => !known.has(id));
    await app.process.until('Rhino has the line', () => find() !== undefined);
    const line = find();
    if (!line) throw new Error('Rhino has no line.');
    known.add(line.id);
    const { bounds } = objectRecord(document.state, line);
    const distances = (bounds ?? []).map(([x, y]) => Math.hypot(x / 1000 - center.x, y / 1000 - center.y));
    expect(Math.max(...distances)).toBeLessThan(50);
  }
  // An object at the world's origin must not make the model coarse.
  rhino.act('move', { ids: ['C-02'], by: [-placement.x, -placement.y] });
  await agentFindsColumn(app, project);
}, 120_000);
