import { afterEach, beforeEach, expect, test } from 'vitest';
import type { PlanElement, PlanRing } from '../../../../shared/cad/plan';
import { fakeDolva } from '../../../dev/fakeDolva';
import type { PlanCanvasHandle } from '../../../plans/canvas/planCanvasTypes';
import { at, box, rectangle } from '../../../plans/testing/house';
import { planElement, planOf, sceneOf } from '../../../plans/testing/planOf';
import { planPointer } from '../../../plans/testing/planPointer';
import type { ArchicadEditorStore } from '../editorTypes';
import { createArchicadEditorStore } from '../store/createArchicadEditorStore';
import { setArchicadPref } from '../uiPrefs';
import { type AreaSelection, createAreaSelection } from './areaSelection';
import { elementsInArea } from './hitGeometry';
import { pickElementAt, quickPickAt } from './pickElementAt';

globalThis.dolva = fakeDolva().api;

/** In px per metre. */
const SCALE = 20;

const wall = (guid: string, ring: PlanRing, more: Partial<PlanElement> = {}) =>
  planElement('Wall', guid, { cut: [ring], box: box([0, 0, 4, 1], 0, 2.7), ...more });
const slab = planElement('Slab', 'slab', {
  slab: { outline: rectangle(0, 0, 10, 10), holes: [], level: 0, thickness: 0.2 },
  box: box([0, 0, 10, 10], -0.1, 0),
});
const zone = (stamp = at(0, 0)) =>
  planElement('Zone', 'zone', {
    zone: {
      outline: rectangle(20, 0, 30, 10),
      holes: [],
      name: '',
      number: '',
      category: null,
      stamp,
      stampAngle: 0,
    },
    box: box([20, 0, 30, 10], 0, 2.7),
  });

test.each([
  ['nothing in the middle of a slab', at(5, 5), null],
  ['a slab within eight pixels of its edge', at(5, -0.39), 'slab'],
  ['a wall on a slab at any point', at(2.5, 2.5), 'upper'],
  ['a zone without a stamp position at its centre', at(26, 5.5), 'zone'],
  ['nothing elsewhere in a zone', at(22, 5), null],
])('with quick selection off, a click selects correctly: %s', (_, point, id) => {
  const square = rectangle(2, 2, 3, 3);
  const elements = [slab, zone(), wall('lower', square), wall('upper', square, { drawIndex: 1 })];
  const scene = sceneOf(planOf(elements));
  expect(pickElementAt(scene, point, SCALE, (guid) => elements.find((each) => each.guid === guid))).toBe(id);
});

test('with quick selection on, a slab is selected at any point, including its outline', () => {
  const scene = sceneOf(planOf([slab]));
  const pick = (x: number, y: number) => quickPickAt(scene, at(x, y), SCALE, () => slab);
  expect([pick(5, 5), pick(10, 5), pick(5, 10), pick(11, 5)]).toEqual(['slab', 'slab', 'slab', null]);
});

test('an area selects the elements inside it or, if chosen, all that it touches', () => {
  const line = planElement('Line', 'line', {
    line: { begin: at(-5, 0.5), end: at(5, 0.5), pen: 1 },
  });
  const scene = sceneOf(
    planOf([wall('in', rectangle(1, 1, 2, 2)), wall('out', rectangle(2.5, 1, 9, 2)), line]),
  );
  const area = rectangle(0, 0, 3, 3);
  expect(elementsInArea(scene, area, 'inside')).toEqual(['in']);
  expect(elementsInArea(scene, area, 'touch').sort()).toEqual(['in', 'line', 'out']);
  // The wall crosses the open side of a U-shaped area, so all of its corners lie inside.
  const u = [at(0, 0), at(9, 0), at(9, 9), at(6, 9), at(6, 1), at(3, 1), at(3, 9), at(0, 9)];
  const across = sceneOf(planOf([wall('across', rectangle(1, 4, 8, 5))]));
  expect(elementsInArea(across, u, 'inside')).toEqual([]);
  expect(elementsInArea(across, rectangle(0, 0, 9, 9), 'inside')).toEqual(['across']);
});

let store: ArchicadEditorStore;
let areas: AreaSelection;
const { begin, press, hover } = {
  begin: (x: number, y: number, shift = false) => areas.begin(pointer(x, y, shift)),
  press(x: number, y: number) {
    areas.handlers.down(pointer(x, y));
    areas.handlers.up(pointer(x, y));
  },
  hover: (x: number, y: number) => areas.handlers.move(pointer(x, y)),
};
const selected = () => store.getState().selected;

const pointer = (x: number, y: number, shift = false) => planPointer(x, y, SCALE, { shift });

beforeEach(() => {
  const plan = planOf(
    [
      wall('a', rectangle(1, 1, 2, 2)),
      wall('b', rectangle(5, 1, 6, 2)),
      wall('up', rectangle(1, 1, 2, 2), { story: 1, box: box([0, 0, 4, 1], 3, 5.7) }),
    ],
    { stories: [0, 1].map((index) => ({ index, name: '', level: 3 * index, height: 3 })), activeStory: 0 },
  );
  store = createArchicadEditorStore('/house.pln');
  store.getState().setPlan(plan, null);
  const canvas: Partial<PlanCanvasHandle> = {
    view: () => ({ ox: 0, oy: 0, scale: SCALE }),
    redraw() {},
    setPreview() {},
    areaElements: (corners, direction, final = false) => areas.take(sceneOf(plan), corners, direction, final),
  };
  areas = createAreaSelection(store, () => canvas as PlanCanvasHandle);
  setArchicadPref('selectionShape', 'polygon');
  setArchicadPref('selectionMethod', 'touch');
  setArchicadPref('marqueeStories', 'single');
});

afterEach(() => areas.end());

test('a polygon with at least three points is closed by a click on the first one or by Enter', () => {
  begin(0, 0);
  press(3, 0);
  press(0.1, 0.1);
  expect(store.getState().areaDraft).toEqual({ shape: 'polygon', nodes: 2 });
  press(3.1, 0);
  press(3, 3);
  hover(0.1, 0.1);
  press(0.1, 0.1);
  expect(store.getState()).toMatchObject({ areaDraft: null, boxPending: false, selected: ['a'] });

  begin(4, 0, true);
  for (const [x, y] of [
    [9, 0],
    [9, 3],
    [20, 20],
  ] as const)
    press(x, y);
  expect(areas.onKey({ key: 'Backspace' })).toBe(true);
  expect(areas.onKey({ key: 'Enter' })).toBe(true);
  expect(selected()).toEqual(['a', 'b']);
  expect(areas.onKey({ key: 'Enter' })).toBe(false);
});

test('a rotated rectangle needs three clicks, and one without width selects nothing', () => {
  setArchicadPref('selectionShape', 'rotatedRect');
  store.getState().setSelected(['b']);
  begin(0, 0);
  press(1, 1);
  press(3, 3);
  expect(selected()).toEqual(['b']);
  begin(1.5, 0);
  press(2, 0.5);
  hover(1.5, 3);
  press(1.5, 3);
  expect(selected()).toEqual(['a']);
});

test('an area drawn from left to right selects only enclosed elements', () => {
  setArchicadPref('selectionMethod', 'direction');
  const take = (direction: 'ltr' | 'rtl') =>
    areas.take(sceneOf(planOf([wall('a', rectangle(1, 1, 4, 2))])), rectangle(0, 0, 3, 3), direction, true);
  expect([take('ltr'), take('rtl')]).toEqual([[], ['a']]);
});

test('a marquee through all stories includes elements of other stories when it is finished', () => {
  setArchicadPref('selectionShape', 'rectangle');
  setArchicadPref('marqueeStories', 'all');
  store.getState().setSelectionTool('marquee');
  expect(begin(0, 0)).toBe('box');
  const { plan } = store.getState();
  const take = (final: boolean) => plan && areas.take(sceneOf(plan), rectangle(0, 0, 3, 3), 'ltr', final);
  expect([take(false), take(true)]).toEqual([['a'], ['a', 'up']]);
});

test('an unfinished area is cancelled when the view or the tool changes', () => {
  begin(0, 0);
  store.getState().activateView('3d');
  expect(store.getState().areaDraft).toBeNull();
  begin(0, 0);
  store.getState().setDrawTool('wall');
  expect(store.getState().areaDraft).toBeNull();
});
