import { expect, test } from 'vitest';
import type { PlanElement } from '../../../../shared/cad/plan';
import { planElement } from '../../../plans/testing/planOf';
import { type Arrangement, align, distribute, flipOpenings, flipWalls } from './arrange';

const boxed = (guid: string, x: number, y = 0, size = 1): PlanElement => ({
  ...planElement('Object', guid),
  box: { xMin: x, xMax: x + size, yMin: y, yMax: y + size, zMin: 0, zMax: 1 },
});

/** Returns each element as a piece of its own. */
const apart = (...elements: readonly PlanElement[]) => elements.map((element) => [element]);

/** Returns the movement of each piece, keyed by its first element. */
const movementsOf = (arrangement: Arrangement) =>
  typeof arrangement === 'string'
    ? arrangement
    : Object.fromEntries(arrangement.ops.map((op) => (op.op === 'ac.move' ? [op.ids[0], op.by] : [])));

test('elements are aligned by the sides or centres of their common box', () => {
  const elements = apart(boxed('a', 0, 0, 2), boxed('b', 3, 5), boxed('c', 7, 1));
  expect(movementsOf(align('left', elements))).toEqual({ b: [-3, 0, 0], c: [-7, 0, 0] });
  expect(movementsOf(align('top', elements))).toEqual({ a: [0, 4, 0], c: [0, 4, 0] });
  expect(movementsOf(align('centerH', elements))).toEqual({ a: [3, 0, 0], b: [0.5, 0, 0], c: [-3.5, 0, 0] });
  expect(align('left', apart(boxed('a', 1), boxed('b', 1, 4)))).toBe(
    'Align 2 elements: the selection is already in line.',
  );
  expect(align('left', apart(boxed('a', 1), planElement('Zone', 'nowhere')))).toBe(
    'Align: select two or more elements.',
  );
});

test('elements are distributed at equal distances between the two outermost ones', () => {
  const elements = apart(...[9, 0, 5, 1].map((centre) => boxed(`at ${centre}`, centre - 0.5)));
  expect(movementsOf(distribute('x', elements))).toEqual({ 'at 1': [2, 0, 0], 'at 5': [1, 0, 0] });
  expect(distribute('x', elements.slice(2))).toBe('Distribute: select three or more elements.');
});

test('each wall and opening is flipped from its own current side', () => {
  const wall = (guid: string, flipped: boolean): PlanElement => ({
    ...planElement('Wall', guid),
    wall: { a: { x: 0, y: 0 }, b: { x: 1, y: 0 }, z: 0, width: 0.3, left: 0, right: 0.3, flipped },
  });
  expect(flipWalls([wall('a', true), wall('b', false)])).toEqual({
    label: 'Flip 2 walls',
    ops: [
      { op: 'ac.modify', elementType: 'Wall', ids: ['b'], fields: { flipped: true } },
      { op: 'ac.modify', elementType: 'Wall', ids: ['a'], fields: { flipped: false } },
    ],
  });

  const opening = (type: 'Door' | 'Window', guid: string): PlanElement => ({
    ...planElement(type, guid),
    opening: {
      kind: 'door',
      owner: null,
      width: 1,
      height: 2,
      sillHeight: 0,
      centerOffset: 1,
      reflected: true,
      oSide: false,
      refSide: false,
    },
  });
  const fields = { oSide: true, reflected: false };
  expect(flipOpenings([opening('Door', 'd'), opening('Window', 'w'), opening('Door', 'e')])).toEqual({
    label: 'Change Doors and Windows',
    ops: [
      { op: 'ac.modify', elementType: 'Door', ids: ['d', 'e'], fields },
      { op: 'ac.modify', elementType: 'Window', ids: ['w'], fields },
    ],
  });
});
