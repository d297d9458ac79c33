import { expect, test } from 'vitest';
import { at } from '../../../plans/testing/house';
import { planElement, planOf } from '../../../plans/testing/planOf';
import { dragVector } from '../../../plans/tools/dragVector';
import type { DoorHand } from '../../../plans/tools/openingShapes';
import { ringEdges } from './contours';
import { removeEdgeAt } from './edges';
import {
  doorHandOf,
  dropOwnedIds,
  offsetOnReshapedWall,
  openingSideFromHand,
  wallFaceOffsets,
} from './openings';
import { rotatePoint, roundCoord, roundPoint, snapAngle } from './points';

test('coordinates are rounded, and Shift restricts the direction of a drag', () => {
  expect(roundCoord(0.1 + 0.2)).toBe(0.3);
  expect(dragVector(at(0, 0), at(3, -3), true)).toEqual(at(3, 0));
  expect(snapAngle(0.27, true)).toBe(Math.PI / 12);
});

test.each([
  ['Outside', false, 0.125, { left: 0.125, right: 0.375 }],
  ['Outside', true, 0.125, { left: 0.375, right: 0.125 }],
  ['CoreInside', false, 0.125, { left: 0.375, right: 0.125 }],
  [undefined, false, 0, { left: 0.25, right: 0.25 }],
])(
  'the faces of a wall are correct with the reference line at %s and flipped = %s',
  (location, flipped, offset, faces) => {
    expect(wallFaceOffsets(location, flipped, 0.5, offset)).toEqual(faces);
  },
);

test("the side and hinge of a door are converted to Archicad's values and back", () => {
  expect(openingSideFromHand({ side: 'left', hinge: 'end' })).toEqual({
    oSide: true,
    refSide: true,
    reflected: false,
  });
  for (const side of ['left', 'right'] as const) {
    for (const hinge of ['start', 'end'] as const) {
      const hand: DoorHand = { side, hinge };
      expect(doorHandOf(openingSideFromHand(hand))).toEqual(hand);
    }
  }
});

test('a door stays in place while the start of its wall moves', () => {
  expect(offsetOnReshapedWall(2, at(0, 0), at(1, 0), at(5, 0))).toBe(1);
});

test('an edge can be removed only if its neighbours meet', () => {
  const square = [at(0, 0), at(2, 0), at(2, 2), at(0, 2)];
  expect(removeEdgeAt(square, [], 0)).toBeNull();
  // In a turned house, rounding keeps opposite sides from being exactly parallel.
  const turned = square.map((point) => roundPoint(rotatePoint(point, at(0, 0), 0.3)));
  expect(turned.map((_, edge) => removeEdgeAt(turned, [], edge))).toEqual([null, null, null, null]);
  // The neighbours of the long side of a trapezium meet on the other side of the outline.
  const trapezium = [at(0, 0), at(6, 0), at(4, 2), at(2, 2)];
  expect(removeEdgeAt(trapezium, [], 0)).toBeNull();
  expect(removeEdgeAt(trapezium, [], 2)?.pts).toEqual([at(0, 0), at(6, 0), at(3, 3)]);
  const cut = [at(0, 0), at(2, 0), at(2, 1), at(1, 2), at(0, 2)];
  expect(removeEdgeAt(cut, [{ b: 4, e: 0, angle: 1 }], 2)).toEqual({
    pts: square,
    arcs: [{ b: 3, e: 4, angle: 1 }],
  });
  expect(removeEdgeAt(cut, [{ b: 3, e: 4, angle: 1 }], 2)).toBeNull();
  expect(ringEdges([...square, at(0, 0)])).toEqual(ringEdges(square));
});

test('an element that moves with its selected owner is not moved separately', () => {
  const opening = { kind: 'door', owner: 'W', width: 1, height: 2, sillHeight: 0, centerOffset: 1 } as const;
  const plan = planOf([
    planElement('Wall', 'W'),
    planElement('Door', 'D', { opening: { ...opening, reflected: false, oSide: false, refSide: false } }),
    planElement('Railing', 'A', { parent: 'B' }),
    planElement('Railing', 'B', { parent: 'A' }),
  ]);
  expect(dropOwnedIds(plan, ['W', 'D'])).toEqual(['W']);
  expect(dropOwnedIds(plan, ['D'])).toEqual(['D']);
  expect(dropOwnedIds(plan, ['D', 'A'])).toEqual(['D', 'A']);
});
