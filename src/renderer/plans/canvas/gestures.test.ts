import { expect, test } from 'vitest';
import { planPointer } from '../testing/planPointer';
import {
  AT_REST,
  type GestureRules,
  type GestureState,
  type GestureStep,
  moved,
  pressed,
  released,
} from './gestures';

const MOVING: GestureRules = { tool: false, boxes: false };
const BOXING: GestureRules = { tool: false, boxes: true };
const DRAWING: GestureRules = { tool: true, boxes: true };

/** A simulated hand on a canvas where a metre is one pixel. Each method returns the resulting step. */
class Hand {
  state: GestureState = AT_REST;
  takesDrag = false;

  constructor(readonly rules: GestureRules) {}

  press(x: number, y: number, { button = 0, shift = false } = {}): GestureStep {
    return this.#follow(pressed(this.state, at(x, y, button, shift), this.rules));
  }

  move(x: number, y: number): GestureStep {
    return this.#follow(moved(this.state, at(x, y), () => this.takesDrag));
  }

  release(x: number, y: number, { button = 0, shift = false } = {}): GestureStep {
    return this.#follow(released(this.state, at(x, y, button, shift)));
  }

  #follow({ state, step }: { readonly state: GestureState; readonly step: GestureStep }): GestureStep {
    this.state = state;
    return step;
  }
}

const at = (x: number, y: number, button = 0, shift = false) =>
  planPointer(x, y, 1, { screen: { x, y }, button, shift });

test('small movements count as a click, and larger ones pan the plan by the whole distance', () => {
  const hand = new Hand(MOVING);
  hand.press(10, 10, { shift: true });
  expect(hand.move(13, 12)).toEqual({ kind: 'nothing' });
  expect(hand.release(13, 12)).toEqual({ kind: 'click', additive: true });

  hand.press(10, 10);
  expect(hand.move(20, 10)).toEqual({ kind: 'pan', by: { x: 10, y: 0 } });
  expect(hand.move(20, 15)).toEqual({ kind: 'pan', by: { x: 0, y: 5 } });
  expect(hand.release(20, 15)).toEqual({ kind: 'nothing' });
});

test('if dragging selects, the left button draws a box and the others pan', () => {
  const hand = new Hand(BOXING);
  hand.press(50, 50, { shift: true });
  const box = { corner: { x: 50, y: 50 }, to: { x: 20, y: 30 } };
  expect(hand.move(20, 30)).toEqual({ kind: 'box', box });
  expect(hand.release(20, 30)).toEqual({ kind: 'take', box, additive: true });

  hand.press(50, 50, { button: 2 });
  expect(hand.release(52, 50, { button: 2 })).toEqual({ kind: 'context-click' });
  hand.press(50, 50, { button: 2 });
  expect(hand.move(60, 50)).toMatchObject({ kind: 'pan' });
  expect(hand.release(60, 50, { button: 2 })).toEqual({ kind: 'nothing' });
});

test('a box drawn with two clicks starts at its first corner, even if the second click is a drag', () => {
  const hand = new Hand(MOVING);
  hand.state = { drag: null, corner: { at: { x: 5, y: 5 }, additive: false } };
  expect(hand.move(30, 30)).toMatchObject({ kind: 'hover', box: { corner: { x: 5, y: 5 } } });
  hand.press(40, 40);
  expect(hand.move(60, 60)).toMatchObject({
    kind: 'box',
    box: { corner: { x: 5, y: 5 }, to: { x: 60, y: 60 } },
  });
  expect(hand.release(60, 60, { shift: true })).toMatchObject({
    kind: 'take',
    box: { corner: { x: 5, y: 5 } },
    additive: true,
  });
  expect(hand.state).toEqual(AT_REST);
});

test('a tool receives the left button, and can take over a drag that would draw a box', () => {
  const hand = new Hand(DRAWING);
  expect(hand.press(1, 1)).toEqual({ kind: 'tool-down' });
  expect(hand.move(20, 20)).toEqual({ kind: 'hover', box: null });
  expect(hand.release(20, 20)).toEqual({ kind: 'tool-up', late: false });

  const other = new Hand(BOXING);
  other.takesDrag = true;
  other.press(1, 1);
  expect(other.move(20, 20)).toEqual({ kind: 'nothing' });
  expect(other.release(25, 20)).toEqual({ kind: 'tool-up', late: true });
});
