import { beforeEach, expect, test, vi } from 'vitest';
import type { PlanElement } from '../../../../../shared/cad/plan';
import { at } from '../../../../plans/testing/house';
import { planDoor, planElement, planOf, planWall } from '../../../../plans/testing/planOf';
import { copies } from '../../commands/elementActions';
import type { ArchicadEditor } from '../../editorTypes';
import { ToolHand } from '../testing/ToolHand';
import { noteCopyIn } from './lastCopy';
import { mirrorTool } from './mirror';
import { modifySettings } from './modifySettings';
import { multiplyTool } from './multiply';
import { pasteTool } from './paste';
import { rotateTool } from './rotate';

const line = (guid: string, x: number): PlanElement =>
  planElement('Line', guid, { line: { pen: 1, begin: at(x, 0), end: at(x, 2) } });

const HOUSE = [line('line', 0), planWall('wall', at(0, 0), at(8, 0)), planDoor('door', 'wall', 2)];

let hand: ToolHand;
const state = () => hand.store.getState();
const specs = () => hand.edited.map(({ spec }) => spec);

beforeEach(() => {
  hand = new ToolHand(HOUSE);
  state().setSelected(['line']);
});

test('the selection is rotated by two clicks, with Shift in steps, or by a typed angle', () => {
  hand.tools.start(rotateTool());
  // A click this close to the centre of the selection snaps to it.
  hand.click([0.1, 1.05], [1, 1], [0, 3]);
  hand.tools.start(rotateTool());
  hand.click([5, 5], [6, 5]);
  hand.press(6, 5.7, { shift: true, alt: true });
  hand.tools.start(rotateTool());
  hand.click([5, 5], [6, 5]);
  hand.key('9', '0', 'Enter');
  const quarter = expect.closeTo(Math.PI / 2);
  expect(specs()).toEqual([
    { op: 'ac.rotate', origin: [0, 1], angle: quarter },
    { op: 'ac.rotate', origin: [5, 5], angle: expect.closeTo((35 * Math.PI) / 180, 0), copy: true },
    { op: 'ac.rotate', origin: [5, 5], angle: quarter },
  ]);
  const [, stepped] = specs();
  const steps = stepped?.op === 'ac.rotate' ? (stepped.angle * 12) / Math.PI : 0;
  expect(steps).toBeCloseTo(2);

  // A typed angle turns towards the pointer. Here the pointer is below the start, so the turn is clockwise.
  hand.tools.start(rotateTool());
  hand.click([5, 5], [6, 5]);
  hand.move(6, 4.5);
  hand.key('9', '0', 'Enter');
  expect(specs().at(-1)).toMatchObject({ angle: expect.closeTo(-Math.PI / 2) });
  // An angle with a sign is used as it is, wherever the pointer is.
  hand.tools.start(rotateTool());
  hand.click([5, 5], [6, 5]);
  hand.move(6, 4.5);
  hand.key('-', '3', '0', 'Enter');
  expect(specs().at(-1)).toMatchObject({ angle: expect.closeTo(-Math.PI / 6) });
});

test('the angles of several rotated copies are relative to the original, and a repeated click ends the tool', async () => {
  hand.tools.start(rotateTool('multiple'));
  hand.click([5, 5], [6, 5], [5, 6], [4, 5], [4, 5]);
  expect(state().modifyTool).toBeNull();
  await vi.waitFor(() => expect(hand.edited).toHaveLength(2));
  const copy = { copy: true, keepSelection: true, label: 'Rotate & Multiply' };
  expect(specs()).toMatchObject([
    { angle: expect.closeTo(Math.PI / 2), ...copy },
    { angle: expect.closeTo(Math.PI), ...copy },
  ]);
});

test('the selection is mirrored over a line, which Shift restricts to fixed directions', () => {
  hand.tools.start(mirrorTool());
  hand.click([3, 0]);
  hand.press(3.5, 4, { shift: true });
  hand.tools.start(mirrorTool('copy'));
  hand.click([3, 0], [3, 0]);
  expect(specs()).toEqual([
    {
      op: 'ac.mirror',
      axis: [
        [3, 0],
        [3, 4],
      ],
    },
  ]);
  expect(state().modifyTool).toBeNull();
});

test.each([
  ['rotated', rotateTool('copy')],
  ['mirrored', mirrorTool('copy')],
])('a copy of a door cannot be %s out of its wall', (_how, tool) => {
  state().setSelected(['door']);
  hand.tools.start(tool);
  expect(state().modifyTool).toBeNull();
});

test('Multiply takes the number of copies from its dialog, and copies of doors must fit into their wall', () => {
  modifySettings.multiply = { count: 3, mode: 'drag', distribute: false };
  hand.tools.start(multiplyTool);
  hand.click([0, 0], [2, 1]);
  state().setSelected(['door']);
  hand.tools.start(multiplyTool);
  hand.click([0, 0], [3, 0]);
  expect(state().toolUi?.warning).toContain('would land off its wall');
  hand.click([1.5, 0]);
  modifySettings.multiply = { count: 4, mode: 'rotate', distribute: true };
  state().setSelected(['line']);
  hand.tools.start(multiplyTool);
  hand.click([5, 5], [6, 5], [5, 6]);
  expect(specs()).toEqual([
    { op: 'ac.multiply', count: 3, by: [2, 1, 0], distribute: false },
    { op: 'ac.multiply', count: 3, by: [1.5, 0, 0], distribute: false },
    {
      op: 'ac.multiply',
      count: 4,
      distribute: true,
      rotation: { origin: [5, 5], angle: expect.closeTo(Math.PI / 2) },
    },
  ]);
});

test('Paste moves cut elements once and then copies them, but moves them again after an undo', () => {
  const paste = (x: number, y: number) => {
    hand.tools.start(pasteTool);
    hand.click([x, y]);
  };
  state().setSelected([]);
  state().setClipboard({ ids: ['line'], base: at(0, 1), story: 0, cut: true });
  paste(3, 1);
  // The plan doesn't show the move yet.
  const sent = { id: '1', label: '', createdAt: 0, databaseId: null, revision: null };
  state().addSent({ ...sent, spec: { op: 'ac.paste', cut: true, by: [3, 0, 0], label: '' }, ids: ['line'] });
  paste(3, 2);
  state().setPlan(planOf([line('line', 3)]), null);
  paste(4, 1);
  // An undo returns the line to the position where it was cut.
  state().setPlan(planOf([line('line', 0)]), null);
  paste(5, 1);
  const ids = ['line'];
  const move = { op: 'ac.paste', cut: true, label: 'Move an element' };
  const copy = { op: 'ac.paste', label: 'Paste an element' };
  expect(hand.edited).toEqual([
    { ids, spec: { ...move, by: [3, 0, 0] } },
    { ids, spec: { ...copy, by: [0, 1, 0] } },
    { ids, spec: { ...copy, by: [1, 0, 0] } },
    { ids, spec: { ...move, by: [5, 0, 0] } },
  ]);
});

test('a copy lands at the click even if its source was moved after it was copied', () => {
  state().setClipboard({ ids: ['line'], base: at(0, 1), story: 0, cut: false });
  state().setPlan(planOf([line('line', 2)]), null);
  hand.tools.start(pasteTool);
  hand.click([6, 1]);
  expect(specs()).toMatchObject([{ by: [4, 0, 0] }]);
});

test('elements copied on one story are pasted at the same position on another one, but not in a worksheet', () => {
  state().setPlan(planOf([{ ...line('line', 0), story: 1 }]), null);
  state().setClipboard({ ids: ['line'], base: at(0, 1), story: 1, cut: false });
  state().changeSnaps({ off: false });
  hand.tools.start(pasteTool);
  hand.click([0.15, 1.15]);
  expect(specs()).toMatchObject([{ by: [0, 0, 0], floorIndex: 0 }]);
  state().setClipboard({ ids: ['line'], base: at(0, 1), story: -1000, cut: false, databaseId: 'sheet' });
  hand.tools.start(pasteTool);
  expect(state().modifyTool).toBeNull();
});

test('elements that were selected on another story are pasted on the one that the user sees', () => {
  state().openView({ id: 'plan:1', kind: 'plan', title: 'Upper floor', story: 1 });
  copies(false)(hand as Pick<ArchicadEditor, 'store'> as ArchicadEditor);
  hand.tools.start(pasteTool);
  hand.click([3, 1]);
  expect(specs()).toMatchObject([{ op: 'ac.paste', by: [3, 0, 0], floorIndex: 1 }]);

  // An undo has returned the elements to this story since they were copied.
  state().setClipboard({ ids: ['line'], base: at(0, 1), story: 1, cut: false });
  hand.tools.start(pasteTool);
  hand.click([4, 1]);
  expect(specs()[1]).toMatchObject({ by: [4, 0, 0], floorIndex: 1 });
});

test('Paste does not insert an older copy if the latest one was made in another project', () => {
  state().setClipboard({ ids: ['line'], cut: false, story: 0, base: at(0, 0) });
  noteCopyIn('/barn.pln');
  hand.tools.start(pasteTool);
  expect(state().modifyTool).toBeNull();
  noteCopyIn('/house.pln');
  hand.tools.start(pasteTool);
  expect(state().modifyTool).toBe('paste');
});
