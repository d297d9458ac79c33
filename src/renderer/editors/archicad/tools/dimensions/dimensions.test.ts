import { expect, test } from 'vitest';
import type { PlanElement } from '../../../../../shared/cad/plan';
import { at } from '../../../../plans/testing/house';
import { planElement } from '../../../../plans/testing/planOf';
import { ToolHand } from '../testing/ToolHand';
import { angleDimensionTool } from './angle';
import { levelDimensionTool } from './level';
import { dimensionTool } from './linear';
import { radialDimensionTool } from './radial';

const textsOf = ({ created }: ToolHand) =>
  created.at(-1)?.ghost.flatMap((shape) => (shape.kind === 'label' ? [shape.text] : []));

test('a dimension measures along its direction, and its points can be removed again', () => {
  const hand = new ToolHand();
  hand.take(dimensionTool, 'horizontal', { markerSize: 2 });
  hand.click([0, 0], [9, 9], [9, 9.055], [3, 1], [7, 0]);
  hand.key('Enter');
  hand.click([1, 5]);
  expect(textsOf(hand)).toEqual(['3000', '4000']);
  expect(hand.lastMade).toMatchObject({
    points: [{ at: [0, 0] }, { at: [3, 1] }, { at: [7, 0] }],
    direction: [1, 0],
    linePos: [1, 5],
    settings: { markerSize: 2 },
  });
  // A double click ends the input, and its first click adds no point.
  hand.click([0, 0], [4, 0], [5, 5], [5, 5]);
  expect(hand.hint).toBe('Enter Dimension Line Position.');
  hand.click([0, 2]);
  expect(textsOf(hand)).toEqual(['4000']);
});

test('a level dimension belongs to the topmost slab at its position, or else to the story', () => {
  const slab = (guid: string, drawIndex: number): PlanElement =>
    planElement('Slab', guid, {
      drawIndex,
      slab: { outline: [at(0, 0), at(4, 0), at(4, 4), at(0, 4)], holes: [], level: 0, thickness: 0.2 },
    });
  const hand = new ToolHand([slab('top', 7), slab('low', 3)]);
  hand.take(levelDimensionTool, 'point', { dimForm: 20 });
  hand.click([1, 1]);
  expect(hand.lastMade).toEqual({ position: at(1, 1), parentElementId: { guid: 'top' }, floorIndex: 0 });
  hand.click([8, 8]);
  expect(textsOf(hand)).toEqual(['+0.000']);
  expect(hand.lastMade).toMatchObject({ level: 0 });
});

test('a radial dimension is placed on an arc', () => {
  const arc = {
    origin: at(0, 0),
    radius: 1.5,
    ratio: 1,
    angle: 0,
    begAngle: 0,
    endAngle: Math.PI,
    reflected: false,
    pen: 1,
  };
  const hand = new ToolHand([planElement('Arc', 'A', { arc })]);
  hand.take(radialDimensionTool, 'radial', { prefix: 'Radius of' });
  hand.click([0, -1.5]);
  expect(hand.store.getState().canvasNotice?.text).toBe('Click an arc or a circle.');
  hand.click([0, 1.5], [1, 3]);
  expect(hand.lastMade).toMatchObject({
    elementId: { guid: 'A' },
    pointOnArc: at(0, 1.5),
    endCoordinate: at(0, 3),
    prefix: 'Radius ',
  });
  expect(textsOf(hand)).toEqual(['Radius of 1500']);
});

test('an angle can be measured between the faces of straight walls', () => {
  const ring = (x0: number, y0: number, x1: number, y1: number) => [
    at(x0, y0),
    at(x1, y0),
    at(x1, y1),
    at(x0, y1),
  ];
  const hand = new ToolHand([
    planElement('Wall', 'across', { cut: [ring(0, 0, 8, 0.3)] }),
    planElement('Wall', 'up', { cut: [ring(0, 0, 0.3, 8)] }),
  ]);
  hand.store.getState().changeSnaps({ off: false });
  hand.take(angleDimensionTool, 'angle', { smallArc: true });
  hand.click([5, 0.32], [0.32, 5], [2.7, 2.1]);
  expect(textsOf(hand)).toEqual(['90.00°']);
});

test.each([
  ['the angle that contains the click', true, '45.00°'],
  ['the rest of the full circle', false, '315.00°'],
])('an angle dimension between two lines measures %s', (_, smallArc, text) => {
  const hand = new ToolHand();
  hand.take(angleDimensionTool, 'angle', { smallArc });
  hand.click([1, 0], [4, 0], [6, 0], [9, 1e-6]);
  expect(hand.store.getState().canvasNotice?.text).toBe('The two lines are parallel.');
  hand.click([1, 1], [3, 3], [3, 1]);
  expect(textsOf(hand)).toEqual([text]);
});
