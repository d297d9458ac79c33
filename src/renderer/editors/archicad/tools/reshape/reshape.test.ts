import { beforeEach, expect, test } from 'vitest';
import type { PlanElement } from '../../../../../shared/cad/plan';
import { at } from '../../../../plans/testing/house';
import { planElement } from '../../../../plans/testing/planOf';
import { copiesFrom, ratioFrom } from '../modify/dialogValues';
import { modifySettings } from '../modify/modifySettings';
import { ToolHand } from '../testing/ToolHand';
import { adjustTool } from './adjust';
import { offsetTool } from './offset';
import { resizeTool } from './resize';
import { splitTool } from './split';
import { stretchTool } from './stretch';
import { trimTool } from './trim';

const line = (guid: string, ...[x, y, toX, toY]: readonly [number, number, number, number]): PlanElement =>
  planElement('Line', guid, { line: { pen: 1, begin: at(x, y), end: at(toX, toY) } });

const HOUSE = [
  line('flat', 0, 0, 6, 0),
  line('left', 2, -1, 2, 1),
  line('right', 4, -1, 4, 1),
  line('far', 0, 9, 6, 9),
  planElement('Slab', 'slab', {
    slab: { outline: [at(10, 0), at(14, 0), at(14, 4), at(10, 4)], holes: [], level: 0, thickness: 0.2 },
  }),
  planElement('Text', 'text'),
];

let hand: ToolHand;
const state = () => hand.store.getState();
const done = () => hand.edited.splice(0);
const geom = (params: object, ...ids: readonly string[]) => [{ spec: { op: 'ac.geom', ...params }, ids }];

beforeEach(() => {
  hand = new ToolHand(HOUSE);
  state().setSelected(['flat']);
});

test('the selection is split along a line of two clicks, and two clicks at the same point restart the tool', () => {
  hand.tools.start(splitTool);
  hand.click([3, 1], [3, 1]);
  expect(state().toolUi?.phase).toBe('start');
  hand.click([3, 1], [3, -1]);
  const cut = [
    [3, 1],
    [3, -1],
  ];
  expect(done()).toEqual(geom({ command: 'split', line: cut }, 'flat'));
});

test('Trim removes pieces between crossing elements, one per click, without a selection', () => {
  state().setSelected([]);
  hand.tools.start(trimTool);
  hand.press(3, 9, { hit: 'far' });
  expect(state().toolUi?.warning).toBe('Nothing crosses it there to trim to');
  hand.press(3, 0, { hit: 'text' });
  expect(state().toolUi?.warning).toBe('Trim works on straight walls, beams, lines and polylines');
  hand.press(3, 0, { hit: 'flat' });
  const cuts = [2, 4].map((x) => [
    [x, -1],
    [x, 1],
  ]);
  expect(done()).toEqual(geom({ command: 'trim', cuts, at: [3, 0] }, 'flat'));
  expect(state().modifyTool).toBe('trim');
});

test('elements are adjusted to another element or to a line of two clicks', () => {
  state().setSelected(['left']);
  hand.tools.start(adjustTool);
  hand.press(1, 9, { hit: 'far' });
  expect(done()).toEqual(geom({ command: 'adjust', target: { id: 'far' } }, 'left'));
  hand.tools.start(adjustTool);
  // The selected element can't be its own target, and an area has several sides. Both clicks therefore define
  // a line.
  hand.press(2, 5, { hit: 'left' });
  hand.press(6, 5, { hit: 'slab' });
  const target = {
    line: [
      [2, 5],
      [6, 5],
    ],
  };
  expect(done()).toEqual(geom({ command: 'adjust', target }, 'left'));
});

test('a line is offset by a typed distance towards the pointer, or copied there', () => {
  hand.tools.start(offsetTool());
  hand.move(1, -2);
  hand.key('5', '0', '0', 'Enter');
  hand.tools.start(offsetTool());
  hand.press(1, 2, { alt: true });
  expect(done()).toEqual([
    { spec: { op: 'ac.move', by: [expect.closeTo(0), -0.5, 0] }, ids: ['flat'] },
    { spec: { op: 'ac.move', by: [expect.closeTo(0), 2, 0], copy: true }, ids: ['flat'] },
  ]);
});

test.each([
  ['clicked', undefined, [[12, 0.05]]],
  ['chosen before', { contour: 0, edge: 0 }, []],
] as const)('an edge of an area that was %s can be moved outwards', (_how, chosen, clicks) => {
  state().setSelected(['slab']);
  hand.tools.start(offsetTool(chosen));
  hand.click(...clicks, [12, -1]);
  const edges = [{ id: 'slab', contour: 0, edge: 0, offset: 1 }];
  expect(done()).toEqual(geom({ command: 'offsetEdge', edges }, 'slab'));
});

test('the selection is resized around the click, and a ratio of 1 changes nothing', () => {
  modifySettings.resize = { ratio: 0.755, copy: true };
  hand.tools.start(resizeTool);
  expect(hand.hint).toContain('75.5 % (a copy)');
  hand.click([1, 2]);
  expect(done()).toEqual(geom({ command: 'resize', origin: [1, 2], ratio: 0.755, copy: true }, 'flat'));
  modifySettings.resize = { ratio: 1, copy: false };
  hand.tools.start(resizeTool);
  hand.click([1, 2]);
  expect(done()).toEqual([]);
  expect(state().modifyTool).toBeNull();
});

test('corners inside a rectangle are stretched if the plugin supports it', () => {
  hand.tools.start(stretchTool);
  expect(state().modifyTool).toBeNull();
  hand.setLive({ addon: { version: '1.7.4-dolva.8', kind: 'dolva', ok: true } });
  hand.tools.start(stretchTool);
  hand.click([5, -1], [7, 1], [6, 0], [8, 0.5]);
  const polygon = [
    [5, -1],
    [7, -1],
    [7, 1],
    [5, 1],
  ];
  expect(done()).toEqual(geom({ command: 'stretch', polygon, vector: [2, 0.5, 0] }, 'flat'));

  state().setSelected(['slab', 'text']);
  hand.tools.start(stretchTool);
  expect(state().toolUi?.warning).toBe('Dolva cannot undo a stretch with: Text');
});

test('changing the view ends a tool that works on its elements', () => {
  hand.tools.start(splitTool);
  state().openView({ id: 'plan:1', kind: 'plan', title: 'First Floor', story: 1 });
  expect(state().modifyTool).toBeNull();
});

test('invalid numbers are replaced by the nearest valid ones', () => {
  expect([0, 600, 2.6].map(copiesFrom)).toEqual([1, 500, 3]);
  expect([0, 0.5, 75.5].map(ratioFrom)).toEqual([0.01, 0.01, 0.755]);
});
