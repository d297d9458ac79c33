import { beforeEach, expect, test } from 'vitest';
import { spyOnToasts } from '../../../dev/spyOnToasts';
import { revitToolSpecFor } from '../commands/table';
import type { RevitToolSpec, RevitTypeRecord } from '../editorTypes';
import { storyPlanView } from '../store/readers';
import { beamTool } from './beam';
import { ToolHand } from './testing/ToolHand';
import { straightWall } from './testing/walls';

let hand: ToolHand;
const state = () => hand.store.getState();
const warning = () => state().toolUi?.warning;

const typeOf = (builtin: string, placement = 'OneLevelBased'): RevitTypeRecord => ({
  id: 5,
  name: '60 cm',
  family: 'Desk',
  placement,
  category: { builtin, name: builtin },
});

/** Starts a tool and waits until its type has been loaded. */
async function take(ribbonId: string, values = {}): Promise<void> {
  hand.take(revitToolSpecFor(ribbonId) as RevitToolSpec, values);
  await expect.poll(() => state().placement?.type?.id).toBe(5);
}

beforeEach(() => {
  hand = new ToolHand([straightWall('7', { x: 0, y: 0 }, { x: 0, y: 4 })]);
});

test('a component is placed at the click, and Space aligns it to the wall and then turns it by 90 degrees', async () => {
  hand.types = [typeOf('OST_Furniture')];
  await take('arch.component', { INSTANCE_ELEVATION_PARAM: 0.45 });
  hand.click([3, 3]);
  hand.move(0.25, 2);
  hand.key(' ');
  hand.click([0.25, 2]);
  hand.key(' ');
  hand.click([0.25, 2]);
  expect(hand.placed).toMatchObject([
    { type: { id: 5 }, point: [3, 3], offset: 0.45 },
    { rotation_deg: 90 },
    { rotation_deg: 180 },
  ]);
  expect(hand.placed[0]).not.toHaveProperty('rotation_deg');
  expect(hand.created[0]).toMatchObject({ label: 'Place Desk: 60 cm' });
});

test('the Component tool offers furniture before columns, and not the type of the Column tool', async () => {
  const column = { ...typeOf('OST_Columns'), id: 4, is_default: true };
  const start = async (ribbonId: string, typeId: number) => {
    hand.tools.start(revitToolSpecFor(ribbonId) as RevitToolSpec);
    await expect.poll(() => state().placement?.type?.id).toBe(typeId);
  };
  hand.types = [column, typeOf('OST_Planting')];
  await start('arch.component', 5);
  hand.types = [column];
  await start('arch.column', 4);
  hand.types = [column, typeOf('OST_Furniture'), { ...typeOf('OST_Planting'), id: 6 }];
  await start('arch.component', 5);
});

test('elements drawn before Revit has listed the types are placed afterwards, even if the tool has ended', async () => {
  hand.types = [typeOf('OST_Columns')];
  hand.take(revitToolSpecFor('arch.column') as RevitToolSpec, { INSTANCE_ELEVATION_PARAM: 0.1 });
  hand.click([2, 2]);
  expect(hand.created).toEqual([]);
  expect(state()).toMatchObject({ optimistic: { added: { size: 1 } } });
  hand.types = [typeOf('OST_StructuralFraming')];
  hand.take(beamTool);
  hand.click([0, 0], [3, 0]);
  state().openView(storyPlanView(1, state().plan));
  await expect.poll(() => hand.created.length).toBe(2);
  expect(hand.placed).toMatchObject([
    { point: [2, 2], base_offset: 0.1, level: { id: 10 } },
    { line: { a: [0, 0], b: [3, 0] }, level: { id: 10 }, type: { id: 5 } },
  ]);
  expect(hand.created.map(({ viewId }) => viewId)).toEqual([20, 20]);
  expect(state()).toMatchObject({ optimistic: { added: { size: 0 } } });
});

test('with rotation after placement, the second click sets the direction', async () => {
  hand.types = [typeOf('OST_Furniture')];
  await take('arch.component', { rotateAfter: true });
  hand.click([2, 2], [2, 1]);
  hand.click([2, 2]);
  hand.tools.escape();
  expect(hand.placed).toMatchObject([{ point: [2, 2], rotation_deg: 270 }]);
  expect(state().tool).toBe('component');
});

test('a wall-hosted component is placed on the line of its wall, also with rotation after placement', async () => {
  hand.types = [typeOf('OST_Furniture', 'OneLevelBasedHosted')];
  await take('arch.component');
  hand.click([2, 2]);
  expect(warning()).toBe('Desk is hosted by a wall: move over a wall');
  hand.click([0.08, 2]);
  hand.tools.command('place.rotateAfter');
  hand.click([0.08, 3], [2, 3]);
  expect(hand.placed).toMatchObject([
    { host_id: 7, point: [0, 2] },
    { host_id: 7, point: [0, 3] },
  ]);
  expect(hand.created[0]?.dependsOn).toEqual(['7']);
});

test.each([
  [{ colTop: -1, colHeight: 0 }, { height: 3 }],
  [
    { colTop: 11, colTopOffset: -0.3, INSTANCE_ELEVATION_PARAM: 0.1 },
    { top_level: { id: 11 }, base_offset: 0.1 },
  ],
])('a column with %j is created with %j', async (values, asked) => {
  hand.types = [typeOf('OST_Columns')];
  await take('arch.column', values);
  hand.click([2, 2]);
  expect(hand.created[0]?.ops[0]).toMatchObject({ kind: 'Column', data: asked });
  expect(hand.placed[0]).not.toHaveProperty('offset');
});

test('nothing is placed without a type that can be placed on a level', async () => {
  const toasts = spyOnToasts();
  hand.take(revitToolSpecFor('arch.component') as RevitToolSpec);
  await expect.poll(warning).toMatch(/^No family of this category is loaded/);
  expect(toasts.texts[0]).toMatch(/^No component family is loaded/);
  hand.types = [typeOf('OST_Furniture', 'FaceBased')];
  await take('arch.component');
  hand.click([2, 2]);
  expect(warning()).toMatch(/^Desk needs a face or a work plane/);
  expect(hand.created).toEqual([]);
});

test('beams are drawn one by one or as a chain', async () => {
  hand.types = [typeOf('OST_StructuralFraming')];
  await take(beamTool.ribbonId, { offset: -0.1 });
  hand.click([0, 0], [0.04, 0], [3, 0]);
  hand.tools.command('place.chain');
  hand.click([0, 1], [3, 1], [3, 2]);
  expect(hand.placed).toMatchObject([
    { line: { a: [0, 0], b: [3, 0] }, offset: -0.1, type: { id: 5 } },
    { line: { a: [0, 1], b: [3, 1] } },
    { line: { a: [3, 1], b: [3, 2] } },
  ]);
});
