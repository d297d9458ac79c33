import { expect, test, vi } from 'vitest';
import { ToolHand } from '../testing/ToolHand';
import { columnTool } from './column';
import { objectTool } from './object';

const itemsOf = (hand: ToolHand) => hand.created.map(({ items }) => JSON.parse(JSON.stringify(items[0])));

test('a column is placed at the click, and is square if only its width is set', () => {
  const hand = new ToolHand();
  hand.take(columnTool, 'point', { width: 0.4, angle: 0.5, bottomOffset: 0.1 });
  hand.click([2, 3]);
  expect(hand.created[0]).toMatchObject({ kind: 'Column', label: 'Place a column' });
  const square = { width: 0.4, depth: 0.4, isWidthAndHeightLinked: false };
  expect(itemsOf(hand)).toEqual([
    { coordinates: { x: 2, y: 3, z: 0.1 }, floorIndex: 0, axisRotationAngle: 0.5, ...square },
  ]);
});

test('drawing on a layer that is hidden in this tab shows the layer', async () => {
  const hand = new ToolHand();
  hand.store.getState().toggleLayer(4);
  hand.take(columnTool, 'point', { layerIndex: 4 });
  hand.click([2, 3]);
  await vi.waitFor(() => expect(hand.store.getState().hiddenLayers).toEqual([]));
});

test('the second click sets the angle of an object, and its size and layer are set after it is created', () => {
  const hand = new ToolHand();
  hand.setLive({ addon: { kind: 'tapir', version: '1.7.4', ok: false } });
  hand.take(objectTool, 'rotated', { libraryPartName: 'Chair', A: 0.5, layerIndex: 4 });
  hand.click([0, 0]);
  // A direction of 40°, which Shift rounds to 45°.
  hand.press(0.766, 0.643, { shift: true });
  expect(itemsOf(hand)).toMatchObject([
    { angle: 0.785398163, post: { header: { layerIndex: 4 }, gdl: [{ name: 'A', value: 0.5 }] } },
  ]);
});

test('without a library part, an object tool opens its settings instead of starting', () => {
  const hand = new ToolHand();
  hand.take(objectTool);
  expect(hand.store.getState()).toMatchObject({
    drawTool: null,
    dialog: { id: 'toolSettings', tool: 'object' },
  });
});
