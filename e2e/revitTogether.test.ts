import { afterAll, beforeAll, expect, test } from 'vitest';
import { openRevitHouse } from './driver/openRevitHouse';
import { ShownPlan } from './driver/ShownPlan';

/** The tests form one working session, in which a colleague changes the same model in Revit. */
let opened: Awaited<ReturnType<typeof openRevitHouse>>;
const ends: (() => Promise<void>)[] = [];
beforeAll(async () => {
  opened = await openRevitHouse({ onEnd: (end) => ends.push(end) });
  await opened.person.page.setViewport({ width: 1900, height: 1000 });
  const plan = await ShownPlan.of(opened.app, opened.project);
  opened = { ...opened, plan };
});
afterAll(async () => {
  for (const end of ends) await end();
});

const GROUND = 'Ground Floor';

/** Draws a wall while the properties show this phase. Returns the phase in which Revit has created the wall. */
async function drawWall(x: number, phase: string): Promise<unknown> {
  const { app, person, plan, revit } = opened;
  const newest = () =>
    [...revit.document.elements.values()].findLast(({ category }) => category === 'OST_Walls');
  const last = newest()?.id;
  await person.key('KeyW', 'KeyA');
  await person.sees('Placing Wall');
  await person.sees(`Phase Created\n${phase}`);
  await plan.click({ x, y: -3 });
  await plan.click({ x, y: -5 });
  await app.process.until('Revit has the wall', () => newest()?.id !== last);
  await person.key('Escape', 'Escape');
  return newest()?.values.PHASE_CREATED;
}

interface Row {
  readonly change: string;
  /** What the user does before the change. */
  readonly before?: () => Promise<unknown>;
  /** What the colleague does in Revit. */
  readonly colleague: readonly [action: string, parameters: Readonly<Record<string, unknown>>];
  /** What the user does then. */
  readonly after?: () => Promise<unknown>;
  /** What the open tab must show. */
  readonly shown?: string | RegExp;
}

const rows: readonly Row[] = [
  {
    change: 'an element that was hidden in the view',
    before: () => opened.person.sees('80 elements'),
    colleague: ['change-view', { name: GROUND, hide: ['IW-03'] }],
    shown: '79 elements',
  },
  {
    change: 'another scale of the view',
    colleague: ['change-view', { name: GROUND, scale: 50, hide: [] }],
    shown: /1 ?: ?50/,
  },
  {
    change: 'a view that is no longer on a sheet',
    before: () => opened.person.sees('on sheet A101'),
    colleague: ['change-view', { name: GROUND, sheet: null }],
    shown: /cut at \+1\.20 m$/m,
  },
  {
    change: 'another phase of the view',
    before: async () => expect(await drawWall(0, 'New Construction')).toBe(2),
    colleague: ['change-view', { name: GROUND, phase: 1 }],
    after: async () => expect(await drawWall(2, 'Existing')).toBe(1),
  },
  {
    change: 'a renamed type of the running tool',
    before: () => opened.person.key('KeyW', 'KeyA'),
    colleague: ['type', { type: 'Exterior - Brick 365', to: 'Exterior - Brick 490', width_m: 0.49 }],
    shown: 'Exterior - Brick 490',
  },
  {
    change: 'another height of a level',
    colleague: ['set', { ids: ['Roof'], LEVEL_ELEV: 7 }],
    async after() {
      await opened.person.key('KeyL', 'KeyL');
      await opened.person.hasFocusOn('8400');
    },
  },
  {
    change: 'an element that was hidden in a second view of the level',
    async before() {
      const { person } = opened;
      await person.page.locator('::-p-aria([name="Furniture Layout"][role="treeitem"])').click({ count: 2 });
      await person.sees('Furniture Layout · 65 elements');
    },
    colleague: ['change-view', { name: 'Furniture Layout', hide: ['IW-03', 'IW-02'] }],
    shown: 'Furniture Layout · 63 elements',
  },
  {
    change: 'a moved wall before Revit has returned its new position',
    before: async () => opened.revit.act('delay', { command: 'snapshot/plan', ms: 6000, times: 1 }),
    colleague: ['move', { ids: ['IW-01'], by: [0.1, 0, 0] }],
    shown: 'Updating…',
  },
];

test.each(rows)('an open tab notices $change', async ({ before, colleague, after, shown }) => {
  const { person, revit } = opened;
  await before?.();
  revit.act(...colleague);
  await after?.();
  if (shown) await person.sees(shown);
  await person.key('Escape', 'Escape');
});

test('a typed comment goes to the elements that are left if one of them is deleted in Revit meanwhile', async () => {
  const { app, person, project, revit } = await openRevitHouse();
  const { page } = person;
  await page.setViewport({ width: 1900, height: 1000 });
  const plan = await ShownPlan.of(app, project);
  const wall = revit.idOf('IW-03');
  const comment = () => revit.document.elements.get(wall)?.values.ALL_MODEL_INSTANCE_COMMENTS;
  await plan.click({ x: 5, y: 8.2 });
  await page.keyboard.down('Control');
  await plan.click({ x: 7, y: 5 });
  await page.keyboard.up('Control');
  const type = async (text: string) => {
    await page.locator('input[aria-label="Comments"]').click();
    await page.keyboard.type(text);
  };
  await type('made');
  revit.act('delete', { ids: ['D-01'] });
  await person.sees(/^:1$/m);
  await page.keyboard.type(' of oak');
  await person.key('Enter');
  await app.process.until('the wall has the comment', () => comment() === 'made of oak');

  await type('Painted');
  revit.act('delete', { ids: ['IW-03'] });
  await person.sees(/^:0$/m);
  await page.keyboard.type(' white');
  await person.key('Enter');
  await person.sees('Set Comments to “Painted white”: There is no element');
});

test('the 3D view appears by itself after Revit could not export it, and when something is drawn in an empty model', async () => {
  const { person, plan, revit } = await openRevitHouse({
    begin(simulator) {
      const solid = [...simulator.document.elements.values()].filter(
        ({ category, shape }) => shape.kind !== 'level' && shape.kind !== 'view' && category !== 'OST_Grids',
      );
      simulator.act('delete', { ids: solid.map(({ id }) => id) });
      simulator.act('fail', { command: 'snapshot/3d', message: 'Out of memory', times: 2 });
    },
  });
  await person.press('3D View: {3D}', 'tab');
  await person.sees('Out of memory');
  await person.sees('No 3D elements');
  await person.press('Floor Plan: Ground Floor', 'tab');
  await person.key('KeyW', 'KeyA');
  await person.sees('Click to enter wall start point');
  await plan.click({ x: 2, y: 2 });
  await plan.click({ x: 6, y: 2 });
  await expect.poll(() => [...revit.document.elements.values()].at(-1)?.category).toBe('OST_Walls');
  await person.key('Escape', 'Escape');
  await person.press('3D View: {3D}', 'tab');
  await person.page.waitForFunction(() => !document.body.innerText.includes('No 3D elements'));
});
