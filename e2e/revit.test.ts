import { PNG } from 'pngjs';
import { expect, test } from 'vitest';
import { openRevitHouse } from './driver/openRevitHouse';
import { ShownPlan } from './driver/ShownPlan';
import { sharedApp } from './driver/sharedApp';

/** The mark of a wall in the simulated house, and a point on it. */
const WALL = { mark: 'IW-03', x: 7, y: 5 };
const DOOR = { x: 5, y: 8.2 };

async function openHouse() {
  const opened = await openRevitHouse({ app: await sharedApp() });
  const { revit } = opened;
  const wallX = () => {
    const shape = revit.document.elements.get(revit.idOf(WALL.mark))?.shape;
    return shape?.kind === 'wall' ? shape.a.x : Number.NaN;
  };
  return { ...opened, wallX };
}

test('a wall is moved and restored and a door is deleted while others work in Revit', async () => {
  const { app, person, project, revit, plan, wallX } = await openHouse();
  const { page } = person;
  const before = wallX();
  await plan.click(WALL);
  await person.key('KeyM', 'KeyV');
  await plan.click(WALL);
  await page.keyboard.down('Shift');
  await page.mouse.move(...plan.place({ x: WALL.x + 2, y: WALL.y }));
  await page.keyboard.up('Shift');
  await person.key('Digit1', 'Digit0', 'Digit0', 'Digit0', 'Enter');
  await app.process.until('the wall has moved', () => wallX() !== before);
  expect(wallX()).toBeCloseTo(before + 1, 6);

  revit.act('rename', { ids: ['Ground Floor'], to: 'Entrance Floor' });
  await person.sees('Entrance Floor');
  revit.act('undo');
  await person.sees('Ground Floor');
  await person.shortcut('Control', 'KeyZ');
  await person.sees(/^Undid: /m);
  expect(wallX()).toBeCloseTo(before, 6);

  const snapshots = () => revit.requests.filter(({ command }) => command === 'snapshot/3d').length;
  await app.process.until('the model is exported behind the plan', () => snapshots() > 0);
  await person.press('3D View: {3D}', 'tab');
  await person.press('Floor Plan: Ground Floor', 'tab');
  const door = revit.idOf('D-01');
  await plan.click(DOOR);
  await person.key('Delete');
  await app.process.until('the door is gone', () => !revit.document.elements.has(door));

  // The plan stays readable. When the document is opened again without its unsaved changes, the plan is read
  // again.
  revit.act('close');
  await person.sees('Not live');
  expect(await page.$('canvas[aria-label="Floor plan of Ground Floor"]')).not.toBeNull();
  revit.act('open', { path: project });
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await person.sees(/^Live$/m);
});

test('the user sees what prevents Revit from accepting an edit, and can then retry it', async () => {
  const { app, person, revit, plan } = await openHouse();
  const { token } = revit.revit;
  const door = revit.idOf('D-01');
  await plan.click(DOOR);
  revit.act('dialog', { title: 'Save Project' });
  await person.key('Delete');
  await person.sees('Revit is waiting in a dialog: Save Project');
  revit.act('dialog', { title: null });
  revit.act('token', { token: 'another' });
  await person.press('Retry');
  await person.sees('Revit refused the request (The token is missing or wrong)');
  expect(revit.document.elements.has(door)).toBe(true);

  revit.act('token', { token });
  // The response is lost on its way.
  revit.act('lose', { command: 'ops' });
  await person.press('Retry');
  await app.process.until('the door is gone', () => !revit.document.elements.has(door));
  await expect.poll(() => person.shown()).not.toContain('Applying in Revit');
  expect(await person.shown()).not.toContain('Revit did not respond');
});

test('hidden elements can be shown again, and views drawn by Revit are updated after changes', async () => {
  const { app, person, revit, plan } = await openHouse();
  const { page } = person;
  const hover = () => page.mouse.move(...plan.place(DOOR));
  await plan.click(DOOR);
  await person.sees('Doors : ');
  await person.key('KeyH', 'KeyC');
  await person.sees('Temporary Hide/Isolate');
  await hover();
  await person.sees('Floors : ');
  await person.press('Reset');
  await hover();
  await person.sees('Doors : ');

  const captures = () => revit.requests.filter(({ command }) => command === 'capture').length;
  revit.act('view', { name: 'Section A' });
  await page.waitForSelector('img[alt="Section A"]');
  expect(captures()).toBe(1);
  revit.act('rename', { ids: ['Upper Floor'], to: 'First Floor' });
  await person.sees('Model changed');
  await app.process.until('the section is drawn again', () => captures() === 2);

  await person.press('Floor Plan: Ground Floor', 'tab');
  await plan.click(DOOR);
  await person.key('KeyP', 'KeyN');
  await app.process.until('the door is pinned', () =>
    revit.requests.some(({ command }) => command === 'ops'),
  );
  await page.locator('[title^="Document revision"]').click();
  await person.sees(/^You$/m);
});

test('a view that Revit could not draw is drawn on request, or when Revit is back', async () => {
  const { person, project, revit } = await openHouse();
  const { page } = person;
  revit.act('view', { name: 'Section A' });
  await page.waitForSelector('img[alt="Section A"]');
  const captureAgain = () => person.press('Capture the view again from Revit');
  const hasRecoveredFrom = (reason: string) =>
    expect.poll(() => person.shown(), { timeout: 15_000 }).not.toContain(reason);

  revit.act('fail', { command: 'capture', message: 'The view is locked' });
  await captureAgain();
  await person.sees('The view is locked');
  await person.press('Try again');
  await hasRecoveredFrom('The view is locked');

  revit.act('close');
  await person.sees('Not live');
  await captureAgain();
  await person.sees('The document is not open in a Revit');
  revit.act('open', { path: project });
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await hasRecoveredFrom('The document is not open in a Revit');
});

test('a wall with a door, a column and a level are created', async () => {
  const { app, person, revit, plan } = await openHouse();
  const { mouse } = person.page;
  const made = (category: string) =>
    [...revit.document.elements.values()].filter((element) => element.category === category).at(-1)?.id;
  const isNew = (category: string) => {
    const before = made(category);
    return () => app.process.until(`Revit has made one of ${category}`, () => made(category) !== before);
  };

  const [wall, door, column] = ['OST_Walls', 'OST_Doors', 'OST_Columns'].map(isNew);
  await plan.click({ x: -3, y: 0 });
  await person.key('KeyW', 'KeyA');
  await plan.click({ x: -3, y: 2 });
  await mouse.move(...plan.place({ x: -3, y: 3 }));
  await person.key('Digit4', 'Digit0', 'Digit0', 'Digit0', 'Enter');
  await wall?.();
  await person.sees('81 elements');
  await person.key('Escape', 'Escape');
  await person.sees('Ask Dolva about selection');
  await person.key('KeyD', 'KeyR');
  await plan.click({ x: -3, y: 4 });
  await door?.();
  expect(revit.document.elements.get(made('OST_Doors') ?? 0)?.host).toBe(made('OST_Walls'));
  await person.key('Escape');
  // The click comes before Revit has listed the types of columns.
  revit.act('delay', { command: 'types', ms: 500, times: 1 });
  await person.key('KeyC', 'KeyL');
  await person.sees('Click to place');
  await plan.click({ x: -2, y: 4 });
  await column?.();
  await person.key('Escape');

  await person.key('KeyL', 'KeyL');
  await person.hasFocusOn('8400');
  await person.page.keyboard.type('9000,5 mm');
  await person.key('Enter');
  await person.sees('Level 4 created with its floor plan');
  await person.press('Open');
  await person.sees('Floor Plan: Level 4');
});

test('a floor, a stair and a revision cloud are drawn, and can be undone', async () => {
  const { app, person, revit, plan } = await openHouse();
  const { page } = person;
  const countOf = (category: string) =>
    [...revit.document.elements.values()].filter((element) => element.category === category).length;
  const kinds = ['OST_Floors', 'OST_Stairs', 'OST_RevisionClouds'];
  const before = kinds.map(countOf);
  const draw = async (tab: string, tool: string, ...corners: readonly (readonly [number, number])[]) => {
    await person.press(tab, 'tab');
    await person.press(tool);
    if (tool === 'Floor') await person.press('Rectangle');
    for (const [x, y] of corners) await plan.click({ x, y });
    await person.key('Enter');
  };
  const isMade = (more: readonly number[]) =>
    app.process.until('Revit has made them', () =>
      kinds.every((kind, at) => countOf(kind) === (before[at] ?? 0) + (more[at] ?? 0)),
    );

  await draw('Architecture', 'Floor', [-4, 5], [-1, 8]);
  await isMade([1, 0, 0]);
  await person.sees('Ask Dolva about selection');
  await draw('Architecture', 'Stair', [-4, 0], [-4, 2.1], [-2.5, 2.1], [-2.5, 0]);
  await isMade([1, 1, 0]);
  await person.sees('Ask Dolva about selection');
  await draw('Annotate', 'Revision Cloud', [8, 1], [10, 3]);
  await person.sees('This view is on sheet A101 - Floor Plans; the annotation will print there. Continue?');
  await person.key('Escape');
  await page.waitForSelector('[role=alertdialog]', { hidden: true });
  expect(countOf('OST_RevisionClouds')).toBe(0);
  await person.key('Enter');
  await page.waitForSelector('[role=alertdialog]');
  await person.key('Enter');
  await isMade([1, 1, 1]);
  await person.sees('Ask Dolva about selection');

  for (const made of ['Revision Cloud', 'Stair', 'Floor']) {
    await person.shortcut('Control', 'KeyZ');
    await person.sees(`Undid: Create ${made}`);
  }
  await isMade([0, 0, 0]);
});

test('a dimension, a line and a text are added to a plan, the text is edited, and everything can be undone', async () => {
  const { app, person, revit, plan } = await openHouse();
  const { page } = person;
  const notes = () =>
    [...revit.document.elements.values()].flatMap(({ shape }) => (shape.kind === 'text' ? shape.text : []));
  const undo = async (step: string) => {
    // Undo is refused until Revit has responded to the last edit. Until then, the button is disabled.
    await page.waitForSelector('button[aria-label="Undo"]:enabled');
    await person.shortcut('Control', 'KeyZ');
    await person.sees(`Undid: ${step}`);
  };
  await person.sees('80 elements');
  await plan.click({ x: -3.7, y: -1 });
  await person.press('Annotate', 'tab');
  await person.press('Aligned');
  for (const y of [0.05, 8.4, 4]) await plan.click({ x: 9.3, y });
  await person.sees('This view is on sheet A101');
  await person.hasFocusOn('Continue');
  await person.key('Enter');
  await person.sees('81 elements');
  await person.key('Escape');
  await person.key('KeyD', 'KeyL');
  await plan.click({ x: -3, y: 2 });
  await plan.click({ x: -3, y: 4 });
  await person.sees('82 elements');
  await person.key('Escape', 'Escape');

  // "SO" turns off snapping for the next point, so the text is placed exactly at the click.
  await person.key('KeyT', 'KeyX', 'KeyS', 'KeyO');
  await plan.click({ x: -3, y: 7 });
  await page.waitForSelector('::-p-aria([name="New text note"]):focus');
  await page.keyboard.type('By others');
  // After a change of the view, the text is still written in the view where it was started.
  await person.press('3D View: {3D}', 'tab');
  await app.process.until('the text is there', () => notes().includes('By others'));
  await person.press('Floor Plan: Ground Floor', 'tab');
  await person.sees('83 elements');
  await page.mouse.click(...plan.place({ x: -2.8, y: 6.9 }), { count: 2 });
  await page.waitForSelector('::-p-aria([name="Edit text note"]):focus');
  await page.keyboard.type('By the client');
  await person.key('Enter');
  await app.process.until('the text is another', () => notes().includes('By the client'));

  await undo('Edit Text');
  for (const kind of ['Text', 'Detail Line', 'Aligned Dimension']) await undo(`Create ${kind}`);
  await person.sees('80 elements');
});

test('properties can be typed one after the other, and the Project Browser opens another view', async () => {
  const { app, person, project, revit } = await openHouse();
  const { page } = person;
  await page.setViewport({ width: 1900, height: 1000 });
  await page.waitForSelector('[role="tree"][aria-label="Project Browser"]');
  const plan = await ShownPlan.of(app, project);
  await plan.click(WALL);
  revit.act('delay', { command: 'ops', ms: 1000, times: 1 });
  await person.fill('Base Offset', '1,250');
  await person.key('Tab');
  await page.keyboard.type('2400');
  await person.key('Enter');
  // Corrected before Revit has received the first height.
  await person.fill('Unconnected Height', '2500');
  await plan.click(DOOR);
  await app.process.until('the wall has both', () => {
    const shape = revit.document.elements.get(revit.idOf(WALL.mark))?.shape;
    return shape?.kind === 'wall' && shape.bottom === 1.25 && shape.height === 2.5;
  });

  await person.press('Type: Entrance Door, 1100 x 2200');
  await person.press('885 x 2100');
  await person.press('Type: Door, 885 x 2100');
  await person.key('Escape');
  await page.locator('::-p-aria([name="Upper Floor"][role="treeitem"])').click({ count: 2 });
  await person.sees('Floor Plan: Upper Floor');
  await person.key('KeyW', 'KeyA');
  await person.fill('Base Offset', '300');
  await person.press('Type: Basic Wall, Exterior - Brick 365');
  await person.key('Escape');
  await person.sees('Placing Wall');
  await person.key('Escape', 'Escape');

  // This view is read from Revit only now. It must be fitted to the window as soon as it appears.
  await page.locator('::-p-aria([name="Furniture Layout"][role="treeitem"])').click({ count: 2 });
  await person.sees('Furniture Layout · ');
  const drawing = async () => {
    const source = await page.$eval('canvas[aria-label^="Floor plan of"]', (canvas) =>
      (canvas as HTMLCanvasElement).toDataURL(),
    );
    return PNG.sync.read(Buffer.from(source.split(',')[1] ?? '', 'base64')).data;
  };
  const first = await drawing();
  // The browser may draw the same plan with slightly different colours.
  const isUnchanged = async () =>
    (await drawing()).every((value, at) => Math.abs(value - (first[at] ?? Infinity)) < 4);
  await person.press('Fit to view (ZE)');
  expect(await isUnchanged()).toBe(true);
  // Switching to another tab and back keeps the tool and the position of the plan.
  await person.key('KeyW', 'KeyA');
  await person.sees('Placing Wall');
  await person.click('notes.txt');
  await person.sees('Ask about the stairs');
  await person.press('House.rvt', 'treeitem');
  await person.sees('Placing Wall');
  await expect.poll(isUnchanged).toBe(true);
});

test('levels are typed one after the other, without messages about unfinished numbers', async () => {
  const { app, person, revit, plan } = await openRevitHouse({ app: await sharedApp() });
  const { keyboard } = person.page;
  const hasLevelAt = (elevation: number) =>
    app.process.until(`there is a level at ${elevation} m`, () =>
      revit.document.levels().some(({ shape }) => shape.elevation === elevation),
    );
  await plan.click({ x: 6.5, y: -1.5 });
  await person.key('Escape', 'KeyL', 'KeyL');
  await person.sees('Make Plan View');
  await keyboard.type('-');
  expect(await person.shown()).not.toContain('is not a length');
  await keyboard.type('3000');
  // Without a pause, as if the page were busy.
  await person.key('Enter', 'Digit9', 'Digit0', 'Digit0', 'Digit0', 'Enter');
  await hasLevelAt(-3);
  await hasLevelAt(9);
});
