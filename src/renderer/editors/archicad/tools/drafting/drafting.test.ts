import { expect, test, vi } from 'vitest';
import { fakeDolva } from '../../../../dev/fakeDolva';
import { at } from '../../../../plans/testing/house';
import { planElement } from '../../../../plans/testing/planOf';
import { refusedEdit } from '../../../kit/edits/outcome';
import { lineTool } from '../segments/line';
import { ToolHand } from '../testing/ToolHand';
import { arcTool } from './arc';
import { gridElementTool } from './gridElement';
import { labelTool } from './label';
import { measureTool } from './measure';
import { smoothSpline, splineTool } from './spline';
import { textTool } from './text';

/** Types into the open text field on the plan, and commits the text. */
function type(hand: ToolHand, text: string, changes = {}): void {
  const record = hand.store.getState().inPlaceText;
  if (!record) return;
  record.onCommit(text, changes);
  hand.store.getState().closeInPlaceText(record);
}

test.each<[string, [number, number][], string, object]>([
  [
    'circle',
    [
      [1, 1],
      [1, 3],
    ],
    'Draw a circle',
    { radius: 2 },
  ],
  [
    'arcCentre',
    [
      [0, 0],
      [0, 1],
      [-5, 0],
    ],
    'Draw an arc',
    { begAngle: 1.570796327, endAngle: expect.closeTo(Math.PI) },
  ],
  [
    'arc3',
    [
      [1, 0],
      [-1, 0],
      [0, 1],
    ],
    'Draw an arc',
    { radius: 1, begAngle: 0 },
  ],
  [
    'ellipse',
    [
      [0, 0],
      [2, 0],
      [1, 1],
    ],
    'Draw an ellipse',
    { radius: 2, post: { modify: { ratio: 2, angle: 0 } } },
  ],
])('%s', (method, points, label, item) => {
  const hand = new ToolHand();
  hand.take(arcTool, method);
  hand.click(...points);
  expect(hand.created[0]?.label).toBe(label);
  expect(hand.lastMade).toMatchObject(item);
});

test('a spline goes through all its points', () => {
  const points = [at(0, 0), at(2, 2), at(4, 0)];
  const curve = smoothSpline(points, false);
  expect([curve[0], curve[12], curve.at(-1)]).toEqual(points);
  const hand = new ToolHand();
  hand.take(splineTool);
  hand.click([0, 0], [2, 2], [4, 0], [4, 0]);
  expect(hand.lastMade).toMatchObject({ coordinates: points, closed: false });
});

test('a double click opens a text at its position, and the text is kept when another tool starts', () => {
  const hand = new ToolHand();
  hand.take(textTool, 'point', { textHeight: 3 });
  hand.click([1, 1], [1, 1]);
  type(hand, '  ');
  expect(hand.created).toEqual([]);
  hand.click([2, 2], [2, 2]);
  const record = hand.store.getState().inPlaceText;
  expect(record).toMatchObject({ at: at(2, 2), heightMm: 3 });
  hand.take(measureTool);
  expect(hand.store.getState().inPlaceText).toBeNull();
  record?.onCommit('Oak', { bold: true });
  expect(hand.lastMade).toMatchObject({ text: 'Oak', height: 3, style: { bold: true, anchor: 'LeftTop' } });
});

test('a text that Archicad did not accept is reopened with its style as soon as no other tool is in use', async () => {
  const hand = new ToolHand();
  const { getState } = hand.store;
  hand.outcome = refusedEdit('Archicad is showing a dialog.');
  hand.take(textTool);
  hand.click([2, 2], [2, 2]);
  type(hand, 'Oak', { bold: true });
  hand.take(lineTool);
  hand.click([5, 5]);
  await Promise.resolve();
  expect(getState().inPlaceText).toBeNull();
  hand.tools.escape();
  await vi.waitFor(() => expect(getState().inPlaceText).toMatchObject({ text: 'Oak', bold: true }));
  hand.outcome = { status: 'waiting' };
  type(hand, 'Oak, oiled');
  expect(hand.lastMade).toMatchObject({ text: 'Oak, oiled', style: { bold: true } });
});

test('a label belongs to the element to which it points', () => {
  const line = { begin: at(0, 0), end: at(4, 0), pen: 1 };
  const hand = new ToolHand([planElement('Line', 'L', { line })]);
  hand.take(labelTool);
  hand.click([9, 9]);
  expect(hand.store.getState().inPlaceText).toBeNull();
  hand.press(2, 0, { hit: 'L' });
  hand.release(2, 0);
  type(hand, 'Edge\nof it');
  expect(hand.created[0]?.hostIds).toEqual(['L']);
  expect(hand.lastMade).toMatchObject({
    parentElementId: { guid: 'L' },
    text: 'Edge',
    begCoordinate: at(2, 0),
    post: { modify: { text: 'Edge\nof it' } },
  });
});

test('the numbers of new grid lines continue those of the existing ones', async () => {
  const line = (value: string) => ({
    parameters: [
      { name: 'AC_MarkerText_1', value },
      { name: 'Size', value: 3 },
    ],
  });
  const gridElements = ['1', '10', '2'].map(line);
  const call = async () => ({ ok: true as const, result: { gridElements } });
  globalThis.dolva = fakeDolva({ archicad: { call: call as never } }).api;
  const hand = new ToolHand();
  hand.take(gridElementTool);
  await vi.waitFor(() => expect(hand.hint).toBe('Click the start of grid line 11'));
  // A double click sets the start once.
  hand.click([0, 0], [0, 0], [0, 5]);
  expect(hand.lastMade.parameters).toEqual([
    { name: 'Size', value: 3 },
    { name: 'AC_MarkerText_1', value: '11' },
  ]);
  expect(hand.hint).toBe('Click the start of grid line 12');
});

test('an area can be measured without a connection to Archicad', () => {
  const hand = new ToolHand();
  hand.setLive({ state: 'offline' });
  hand.take(measureTool);
  hand.click([0, 0], [3, 0], [3, 4], [0, 0]);
  expect(hand.hint).toBe('Measured · click to start again · total 12000 · area 6.00 m² · Esc clears');
});

test('a text stays on the story where it was typed if the user opens another story', () => {
  const stories = [0, 1].map((index) => ({ index, name: '', level: 3 * index, height: 3 }));
  const hand = new ToolHand([], { stories });
  const { openView } = hand.store.getState();
  hand.take(textTool);
  hand.click([1, 1], [1, 1]);
  const record = hand.store.getState().inPlaceText;
  openView({ id: 'plan:1', kind: 'plan', title: '', story: 1 });
  // The text field closes with its drawing.
  record?.onCommit('Hall', {});
  expect(hand.created.at(-1)).toMatchObject({ story: 0, items: [{ text: 'Hall', floorIndex: 0 }] });
});
