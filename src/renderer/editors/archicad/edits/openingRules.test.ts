import { expect, test } from 'vitest';
import type { WallBlock } from '../../../../shared/cad/plan';
import { at } from '../../../plans/testing/house';
import { planDoor, planElement, planOf, planWall } from '../../../plans/testing/planOf';
import type { EditSpec } from '../editorTypes';
import { applyOpeningRules } from './openingRules';

const wall = (guid: string, length: number, changes: Partial<WallBlock> = {}) =>
  planWall(guid, at(0, 0), at(length, 0), changes);

const PLAN = planOf([
  wall('W', 8),
  planDoor('D', 'W', 2),
  planDoor('E', 'W', 5),
  wall('C', 4, { arc: true, arcAngle: 1 }),
  planDoor('F', 'C', 2),
  planDoor('G', 'gone', 2),
  planElement('Line', 'L'),
  wall('V', 4),
  planDoor('H', 'V', 2),
  planElement('Label', 'M', { parent: 'H' }),
]);

const move = (x: number, y = 0, z = 0, copy = false): EditSpec => ({
  op: 'ac.move',
  by: [x, y, z],
  ...(copy && { copy }),
});
const slide = (id: string, fields: object) => ({
  op: 'ac.modify',
  elementType: 'Door',
  ids: [id],
  hostIds: ['W'],
  fields,
});

test.each<[string, EditSpec, string[], object[]]>([
  ['slides along its wall', move(1, 3), ['D'], [slide('D', { centerOffset: 3 })]],
  ['stops at the end of its wall', move(9), ['E'], [slide('E', { centerOffset: 7.5 })]],
  ['stays when it is dragged across', move(0, 3), ['D'], []],
  ['is only lifted', move(0, 0, 0.2), ['D'], [slide('D', { sillHeight: 0.2 })]],
  ['goes with its wall', move(1, 1), ['W', 'D'], [{ op: 'ac.move', ids: ['W'], by: [1, 1, 0] }]],
  [
    'lets others go where they like',
    move(1, 1),
    ['D', 'L'],
    [slide('D', { centerOffset: 3 }), { op: 'ac.move', ids: ['L'], by: [1, 1, 0] }],
  ],
  [
    'is copied along its wall',
    move(1.2, 1, 0, true),
    ['D'],
    [{ op: 'ac.move', ids: ['D'], by: [1.2, 0, 0], copy: true }],
  ],
  [
    'turns in place',
    { op: 'ac.rotate', origin: [0, 0], angle: 1 },
    ['D'],
    [{ op: 'ac.rotate', ids: ['D'], origin: [0, 0], angle: 1 }],
  ],
  [
    'is mirrored in a curved wall',
    {
      op: 'ac.mirror',
      axis: [
        [2, 0],
        [2, 1],
      ],
    },
    ['F'],
    [
      {
        op: 'ac.mirror',
        ids: ['F'],
        axis: [
          [2, 0],
          [2, 1],
        ],
      },
    ],
  ],
])('a door %s', (_what, spec, ids, operations) => {
  expect(applyOpeningRules(PLAN, spec, ids).operations).toEqual(operations);
});

const multiply = (x: number, count: number): EditSpec => ({ op: 'ac.multiply', count, by: [x, 0, 0] });
const mirror = (...axis: [[number, number], [number, number]]): EditSpec => ({ op: 'ac.mirror', axis });
const paste = (by: [number, number, number], floorIndex?: number): EditSpec => ({
  op: 'ac.paste',
  ids: ['D'],
  by,
  ...(floorIndex !== undefined && { floorIndex }),
});

test.each<[EditSpec, string[], RegExp]>([
  [move(2.5), ['D'], /^Another door/],
  // Both doors stop at the end of the wall and would overlap.
  [move(9), ['D', 'E'], /^Another door/],
  [move(0.3, 0, 0, true), ['D'], /^Another door/],
  [move(1), ['F'], /curved wall/],
  [move(1), ['G'], /not on this plan/],
  [multiply(1.4, 2), ['E'], /land off its wall/],
  [{ op: 'ac.rotate', origin: [0, 0], angle: 1, copy: true }, ['D'], /turned in place/],
  [mirror([0, 1], [8, 1]), ['D'], /^Mirrored along its wall/],
  [mirror([0.5, 0], [0.5, 1]), ['D'], /^Mirrored over this axis/],
  [paste([0, 1, 0]), [], /its own wall/],
  [paste([1, 0, 0], 1), [], /another story/],
])('%j of %j is refused', (spec, ids, refusal) => {
  expect(applyOpeningRules(PLAN, spec, ids)).toEqual({ refusal: expect.stringMatching(refusal) });
});

test('elements that depend on a moved element are drawn at their new position, even if they are not selected', () => {
  const { offsets } = applyOpeningRules(PLAN, move(9, 1), ['E', 'L', 'V']);
  expect([...(offsets ?? [])]).toEqual([
    ['E', [2.5, 0]],
    ['L', [9, 1]],
    ['V', [9, 1]],
    ['H', [9, 1]],
    ['M', [9, 1]],
  ]);
});
