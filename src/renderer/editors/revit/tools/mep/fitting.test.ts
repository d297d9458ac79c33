import { expect, test } from 'vitest';
import type { PlanConnector } from '../../../../../shared/cad/plan';
import { planElement } from '../../../../plans/testing/planOf';
import { ToolHand } from '../testing/ToolHand';
import { fittingShapeOf, fittingTools } from './fitting';

const ductFitting = fittingTools.duct;

const end = (x: number, y: number, dir: readonly number[], more: Partial<PlanConnector> = {}) => ({
  index: 1,
  x,
  y,
  z: 2.75,
  dir,
  domain: 'DomainHvac',
  connected: false,
  shape: 'round',
  radius: 0.15,
  ...more,
});
const EAST = [1, 0, 0] as const;
const WEST = [-1, 0, 0] as const;
const NORTH = [0, 1, 0] as const;

test.each([
  [[end(0, 0, EAST), end(0, 0, WEST)], 'union'],
  [[end(0, 0, EAST), end(0, 0, WEST, { radius: 0.1502 })], 'union'],
  [[end(0, 0, EAST), end(0, 0, WEST, { radius: 0.2 })], 'transition'],
  [[end(0, 0, EAST), end(0, 0, NORTH)], 'elbow'],
  [[end(0, 0, EAST), end(0, 0, WEST), end(0, 0, NORTH)], 'tee'],
  [[end(0, 0, EAST)], null],
])('ends with the directions %j are joined by %j', (ends, shape) => {
  expect(fittingShapeOf(ends)).toBe(shape);
});

test('open ends are picked, also several at the same place, and joined with Enter', () => {
  const duct = (id: string, connector: PlanConnector) =>
    planElement('Beam', id, { category: 'Ducts', connectors: [connector] });
  const hand = new ToolHand([
    duct('1', end(3, 0, EAST)),
    duct('2', end(3, 0, WEST)),
    duct('3', end(3, 0, NORTH)),
    duct('4', end(6, 0, NORTH, { connected: true })),
    duct('5', end(9, 0, NORTH)),
  ]);
  hand.snaps = true;
  if (ductFitting) hand.take(ductFitting, { ALL_MODEL_INSTANCE_COMMENTS: 'By hand' });
  hand.click([6, 0], [9, 0], [9, 0]);
  expect(hand.hint).toBe('Pick an open duct end to connect.');
  hand.click([3, 0], [3, 0], [3, 0]);
  expect(hand.hint).toBe('3 ends picked: Enter makes a tee; pick another for a cross.');
  hand.key('Enter', 'Enter');
  expect(hand.created).toHaveLength(1);
  expect(hand.created[0]).toMatchObject({ label: 'Create Duct Fitting (tee)', dependsOn: ['1', '2', '3'] });
  expect(hand.created[0]?.ops[0]?.data).toEqual({
    connectors: [1, 2, 3].map((element_id) => ({ element_id, connector: 1 })),
    parameters: { ALL_MODEL_INSTANCE_COMMENTS: 'By hand' },
  });
});
