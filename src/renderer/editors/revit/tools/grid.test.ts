import { expect, test } from 'vitest';
import { at } from '../../../plans/testing/house';
import { planElement } from '../../../plans/testing/planOf';
import { footOnNearestGrid, gridTools } from './grid';
import { ToolHand } from './testing/ToolHand';

const gridTool = gridTools.architecture;

test('grids are numbered automatically, and a missing or duplicate name is refused', () => {
  const hand = new ToolHand([planElement('Grid', '1', { label: { text: 'B', position: at(0, 0) } })]);
  const state = () => hand.store.getState();
  hand.take(gridTool);
  hand.click([0, 0], [0.04, 0], [0, 5], [1, 0], [1, 5]);
  expect(hand.created.map(({ label }) => label)).toEqual(['Create Grid C', 'Create Grid D']);
  for (const name of ['B ', ' ']) {
    state().updatePlacement(({ values }) => ({ values: { ...values, DATUM_TEXT: name } }));
    hand.click([2, 0], [2, 5]);
  }
  expect(state().toolUi?.warning).toBe('A grid needs a name');
  expect(hand.created).toHaveLength(2);
});

test('a refused grid returns its name, unless the user has typed another one', async () => {
  const hand = new ToolHand();
  const name = () => hand.store.getState().placement?.values.DATUM_TEXT;
  hand.refuses = true;
  hand.take(gridTool);
  hand.click([0, 0], [0, 5]);
  expect(name()).toBe('2');
  await expect.poll(name).toBe('1');
  hand.click([0, 0], [0, 5]);
  hand.store.getState().updatePlacement({ values: { DATUM_TEXT: 'X' } });
  await Promise.resolve();
  await Promise.resolve();
  expect(name()).toBe('X');
});

test('the name of a refused grid is not restored into another tool', async () => {
  const hand = new ToolHand();
  hand.refuses = true;
  hand.take(gridTool);
  hand.click([0, 0], [0, 5]);
  hand.take(gridTool, { DATUM_TEXT: '2' });
  await Promise.resolve();
  await Promise.resolve();
  expect(hand.store.getState().placement?.values.DATUM_TEXT).toBe('2');
});

test('the distance to the nearest parallel grid is shown', () => {
  const upright = (x: number) => [at(x, -2), at(x, 9)] as const;
  const grids = [upright(12), upright(0), [at(0, 1), at(9, 1)] as const];
  expect(footOnNearestGrid([at(6.5, 0), at(6.5, 4)], grids)).toEqual(at(12, 0));
});
