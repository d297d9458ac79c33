import { beforeEach, expect, test } from 'vitest';
import type { DimensionBlock } from '../../../../../shared/cad/plan';
import { at } from '../../../../plans/testing/house';
import { planElement } from '../../../../plans/testing/planOf';
import type { EditHit } from '../../editorTypes';
import { ToolHand } from '../testing/ToolHand';
import { type DimensionAction, dimensionEditTool } from './dimensionTool';

const settings = { witnessForm: 'Small', witnessVal: 0 } as DimensionBlock['settings'];
const dimension = (y: number): { readonly dimension: DimensionBlock } => ({
  dimension: {
    direction: at(1, 0),
    linePos: at(0, y),
    settings,
    witnesses: [
      { at: at(0, 0), onLine: at(0, y), value: 0, base: 'wall' },
      { at: at(4, 0), onLine: at(4, y), value: 4 },
    ],
  },
});
const HIT: Extract<EditHit, { kind: 'dimLine' }> = {
  id: 'chain',
  kind: 'dimLine',
  a: at(0, 2),
  b: at(4, 2),
  at: at(1, 2),
};

let hand: ToolHand;
const start = (action: DimensionAction) => hand.tools.start(dimensionEditTool(action, HIT));

beforeEach(() => {
  hand = new ToolHand([
    planElement('Dimension', 'chain', dimension(2)),
    planElement('Dimension', 'other', dimension(5)),
  ]);
  hand.store.getState().setSelected(['chain']);
});

test('a dimension accepts a new point, but neither an existing point nor another dimension', () => {
  start('dimInsert');
  hand.click([4, 0]);
  expect(hand.store.getState().toolUi?.warning).toBe('This point is dimensioned already.');
  hand.click([2, 5.02]);
  expect(hand.store.getState().canvasNotice?.text).toContain('Merging dimensions needs a newer');
  expect(hand.edited).toEqual([]);
  hand.click([6, 0]);
  const points = [{ at: [0, 0], element: 'wall' }, { at: [4, 0] }, { at: [6, 0] }];
  expect(hand.edited).toMatchObject([
    { ids: ['chain'], spec: { op: 'ac.dimension.replace', id: 'chain', item: { points } } },
  ]);
});

test('a click sets the length of the witness lines, which is limited by the dimension line', () => {
  start('dimWitness');
  hand.click([3, 0.5]);
  start('dimWitness');
  hand.click([3, 9]);
  expect(hand.edited.map(({ spec }) => spec)).toMatchObject(
    [0.5, 2].map((witnessVal) => ({ fields: { Dimension: { witnessForm: 'Large', witnessVal } } })),
  );
});

test('a dimension line can only be aligned with an edge', () => {
  start('dimAlign');
  hand.click([3, 0.5]);
  expect(hand.store.getState().toolUi?.warning).toBe('Click an edge of an element.');
  expect(hand.edited).toEqual([]);
});
