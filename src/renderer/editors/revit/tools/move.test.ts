import { beforeEach, expect, test } from 'vitest';
import { spyOnToasts } from '../../../dev/spyOnToasts';
import { planElement } from '../../../plans/testing/planOf';
import { moveTool } from './move';
import { ToolHand } from './testing/ToolHand';

let hand: ToolHand;
const state = () => hand.store.getState();
const moves = () => hand.edited.map(({ edit }) => edit.type === 'move' && edit.by);

beforeEach(() => {
  hand = new ToolHand(['1', '2'].map((id) => planElement('Line', id)));
  state().setSelected(['1']);
});

test('the selection is moved by two clicks, by dragging or by a typed distance', () => {
  hand.take(moveTool);
  hand.click([0, 0], [3, 1]);
  hand.take(moveTool);
  hand.press(0, 0);
  hand.release(0.5, 0);
  hand.take(moveTool);
  hand.click([0, 0]);
  hand.move(0, 2);
  hand.key('1', '5', '0', '0', 'Enter');
  expect(moves()).toEqual([
    [3, 1, 0],
    [0.5, 0, 0],
    [0, 1.5, 0],
  ]);
  expect(hand.edited[0]?.ids).toEqual(['1']);
  expect(state().tool).toBeNull();
});

test('Shift and the stored Constrain option keep the move horizontal or vertical', () => {
  hand.take(moveTool);
  hand.click([0, 0]);
  hand.press(3, 1, { shift: true });
  hand.take(moveTool);
  hand.tools.command('place.constrain');
  hand.click([0, 0], [1, 3]);
  hand.take(moveTool);
  expect(hand.tools.pressed('place.constrain')).toBe(true);
  expect(moves()).toEqual([
    [3, 0, 0],
    [0, 3, 0],
  ]);
});

test('Move needs a selection in a plan, and ends when the selection changes', () => {
  const toasts = spyOnToasts();
  hand.take(moveTool);
  state().setSelected(['2']);
  expect(state().tool).toBeNull();
  state().setSelected([]);
  hand.take(moveTool);
  expect(toasts.texts).toEqual(['Select elements first']);
  expect(hand.edited).toEqual([]);
});
