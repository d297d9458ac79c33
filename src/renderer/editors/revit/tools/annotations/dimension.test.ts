import { expect, test } from 'vitest';
import type { WallBlock } from '../../../../../shared/cad/plan';
import { planDoor, planElement } from '../../../../plans/testing/planOf';
import { ToolHand } from '../testing/ToolHand';
import { straightWall } from '../testing/walls';
import { dimensionTools } from './dimension';
import { revitDimensionRefs } from './dimensionRefs';

const { aligned, linear } = dimensionTools;
const LOWER = straightWall('1', { x: 0, y: 0 }, { x: 6, y: 0 });
const UPPER = straightWall('2', { x: 0, y: 4 }, { x: 6, y: 4 });
const grid = (id: string, x: number) =>
  planElement('Grid', id, {
    symbol: [
      {
        points: [
          { x, y: -1 },
          { x, y: 5 },
        ],
      },
    ],
    label: { text: 'A', position: { x, y: -1 }, pen: 1 },
  });
const DOOR = planDoor('3', '1', 3);

const dataOf = (hand: ToolHand) => hand.created[0]?.ops[0]?.data;

test.each([
  [{}, 0.1],
  [{ flipped: true }, -0.1],
  [{ flipped: true, orientation: { x: 0, y: 1 } }, 0.1],
  [{ orientation: { x: 0, y: -1 } }, -0.1],
] as const)('the exterior face of a wall with %j is at %d', (changes: Partial<WallBlock>, y) => {
  const { wall } = LOWER;
  const [exterior, interior] = revitDimensionRefs(
    { ...LOWER, ...(wall && { wall: { ...wall, ...changes } }) },
    undefined,
  );
  expect([exterior?.line[0].y, interior?.line[0].y]).toEqual([y, -y]);
});

test('a dimension is placed after picking faces, and depends on each wall once', () => {
  const hand = new ToolHand([LOWER, UPPER, grid('9', 1)]);
  hand.take(aligned);
  expect(hand.hint).toBe('Pick a wall face or end, a grid, or a door or window centre.');
  hand.click([3, 0.11]);
  // Neither the face that is already picked nor a line perpendicular to it can be picked.
  hand.click([3, 0.11], [1, 2]);
  expect(hand.hint).toBe('Pick the next reference, parallel to the first. 1 reference picked.');
  hand.click([3, -0.11], [3, 3.89]);
  hand.click([4, 2]);
  expect(hand.created[0]).toMatchObject({
    label: 'Create Aligned Dimension',
    dependsOn: ['1', '2'],
    viewId: 20,
    ops: [
      { kind: 'Dimension', count: 1, expected: { category: { builtin: 'OST_Dimensions' }, owner_view: 20 } },
    ],
  });
  expect(dataOf(hand)).toEqual({
    view: { id: 20 },
    references: [
      { element: 1, face: 'exterior' },
      { element: 1, face: 'interior' },
      { element: 2, face: 'interior' },
    ],
    line: { a: [4, -0.1], b: [4, 3.9] },
  });
  expect(hand.created[0]?.ghost.flatMap((shape) => (shape.kind === 'label' ? shape.text : []))).toEqual([
    '200',
    '3800',
  ]);
  expect(hand.store.getState().toolUi).toMatchObject({ phase: 'pick', chain: 1 });
});

test('a door is picked before the wall behind it, and Tab switches to the wall', () => {
  const hand = new ToolHand([LOWER, DOOR, grid('9', 1), grid('10', 5)]);
  hand.take(aligned);
  hand.move(3, 0.1);
  expect(hand.hint).toBe('Click to pick Door: Center; Tab for the next reference here.');
  hand.key('Tab');
  expect(hand.hint).toContain('Wall: Exterior face');
  hand.key('Tab');
  hand.click([3, 0.1], [1, 2]);
  hand.move(2, 3);
  hand.key('Enter');
  expect(dataOf(hand)).toMatchObject({
    references: [{ element: 3, face: 'center' }, { element: 9 }],
    line: { a: [3, 3], b: [1, 3] },
  });
});

test('a linear dimension uses the axis closest to the perpendicular of its references', () => {
  const cos = Math.cos(Math.PI / 6);
  const sin = Math.sin(Math.PI / 6);
  const slanting = (id: string, aside: number) =>
    straightWall(
      id,
      { x: -sin * aside, y: cos * aside },
      { x: 4 * cos - sin * aside, y: 4 * sin + cos * aside },
    );
  const at = (aside: number) => [2 * cos - sin * aside, 2 * sin + cos * aside] as const;
  const hand = new ToolHand([slanting('1', 0), slanting('2', 3)]);
  hand.take(linear);
  hand.click(at(0.1), at(2.9), [5, 2]);
  expect(hand.created[0]?.label).toBe('Create Linear Dimension');
  expect(dataOf(hand)?.line).toEqual({ a: [5, 1.08660254], b: [5, 3.511473671] });
});

test('references on the same line give no dimension, and stay picked until Escape', () => {
  const hand = new ToolHand([LOWER, straightWall('2', { x: 8, y: 0 }, { x: 9, y: 0 })]);
  hand.take(aligned);
  hand.click([3, 0.1], [8.5, 0.1], [4, 2]);
  expect(hand.created).toEqual([]);
  expect(hand.hint).toContain('2 references picked.');
  hand.tools.escape();
  expect(hand.hint).toBe('Pick a wall face or end, a grid, or a door or window centre.');
  expect(hand.store.getState().tool).toBe('dimension');
});

test('references stay picked if the dimension was refused', async () => {
  const hand = new ToolHand([LOWER, UPPER]);
  hand.take(aligned);
  hand.refuses = true;
  hand.click([3, 0.11], [3, 3.89], [3, 2]);
  await expect.poll(() => hand.hint).toContain('2 references picked.');
  hand.refuses = false;
  hand.click([4, 2]);
  expect(hand.placed[1]?.references).toEqual(hand.placed[0]?.references);
});
