import { expect, test } from 'vitest';
import type { PlanElement, PlanPoint } from '../../../shared/cad/plan';
import { polylineWithArcs } from '../../../shared/geometry/arcs';
import { EMPTY_BOUNDS, extendBounds } from '../../../shared/geometry/bounds';
import { pointDistance, signedArea } from '../../../shared/geometry/rings';
import { at } from '../testing/house';
import { planDoor, planElement, planWall } from '../testing/planOf';
import { spaceOutline } from './spaceOutline';

const turned = ({ x, y }: PlanPoint, degrees: number): PlanPoint => {
  const cos = Math.cos((degrees * Math.PI) / 180);
  const sin = Math.sin((degrees * Math.PI) / 180);
  return at(x * cos - y * sin, x * sin + y * cos);
};

/** Returns walls along a ring of points, 20 cm thick, with an arc angle for each. */
const wallsAround = (corners: readonly PlanPoint[], arcs: readonly number[] = []): readonly PlanElement[] =>
  corners.map((corner, index) => {
    const arcAngle = arcs[index] ?? 0;
    const next = corners[(index + 1) % corners.length] ?? corner;
    return planWall(`${index}`, corner, next, { width: 0.2, ...(arcAngle !== 0 && { arc: true, arcAngle }) });
  });

const areaOf = (elements: readonly PlanElement[], point: PlanPoint) => {
  const found = spaceOutline(elements, point);
  if (!found) throw new Error('The space is open.');
  return { ...found, area: Math.abs(signedArea(polylineWithArcs(found.ring, found.arcs, true))) };
};

/** An L-shaped room of 6 by 5 m, with a step of 15 cm in its left wall. */
const ROOM = [at(0, 0), at(6, 0), at(6, 3), at(3, 3), at(3, 5), at(0.15, 5), at(0.15, 2), at(0, 2)];
const FLOOR = [
  at(0.1, 0.1),
  at(5.9, 0.1),
  at(5.9, 2.9),
  at(2.9, 2.9),
  at(2.9, 4.9),
  at(0.25, 4.9),
  at(0.25, 1.9),
  at(0.1, 1.9),
];

test.each([0, 1, 5, 13, 22.5, 30, 37, 45, 52, 61, 71, 80, 89, 120, 163])(
  'the outline of a room rotated by %d° has the corners of its floor',
  (degrees) => {
    const walls = wallsAround(ROOM.map((corner) => turned(corner, degrees)));
    const { ring } = areaOf(walls, turned(at(2, 2), degrees));
    for (const corner of FLOOR) {
      const away = Math.min(...ring.map((point) => pointDistance(point, turned(corner, degrees))));
      expect(away).toBeLessThan(0.001);
    }
    expect(ring).toHaveLength(FLOOR.length);
  },
);

test('a turned room keeps its four corners beside a new door and a railing', () => {
  const turn = (corners: readonly PlanPoint[]) => corners.map((corner) => turned(corner, 37));
  const boxAround = (corners: readonly PlanPoint[]) => {
    const { minX, minY, maxX, maxY } = extendBounds(EMPTY_BOUNDS, corners);
    return { xMin: minX, yMin: minY, xMax: maxX, yMax: maxY, zMin: 0, zMax: 2 };
  };
  const doorway = turn([at(1, -0.1), at(2, -0.1), at(2, 0.1), at(1, 0.1)]);
  const rail = turn([at(4, 2.95), at(0, 2.95), at(0, 3), at(4, 3), at(4, 2.95)]);
  const elements = [
    ...wallsAround(turn([at(0, 0), at(4, 0), at(4, 3), at(0, 3)])).toSpliced(2, 1),
    // Until Archicad has cut a new door, only the box around it is known.
    { ...planDoor('door', '0', 1.5), box: boxAround(doorway) },
    planElement('Railing', 'rail', { box: boxAround(rail), primitives: [{ k: 'pline', pts: rail, pen: 1 }] }),
  ];
  const { ring, area } = areaOf(elements, turned(at(2, 1), 37));
  expect(ring).toHaveLength(4);
  expect(area).toBeCloseTo(3.8 * 2.85, 3);
});

test.each([0, 20, 45])('curved walls result in arcs in a room rotated by %d°', (degrees) => {
  const corners = [at(0, 0), at(4, 0), at(4, 3), at(0, 3)].map((corner) => turned(corner, degrees));
  const { arcs, exact, area } = areaOf(wallsAround(corners, [0, Math.PI / 2]), turned(at(2, 1), degrees));
  expect(arcs.filter((angle) => angle !== 0)).toHaveLength(1);
  expect(exact).toEqual([true, true, true, true]);
  // The curved face has a radius of 2.02 m and meets the straight faces 10 cm inside the walls.
  expect(area).toBeCloseTo(11.89, 1);
});

test('a round room is a circle', () => {
  const { area, arcs, ring } = areaOf(wallsAround([at(-3, 0), at(3, 0)], [Math.PI, Math.PI]), at(0, 0));
  expect(ring.length).toBeGreaterThan(2);
  expect(arcs.every((angle) => angle !== 0)).toBe(true);
  // Area of the polygon with 48 corners that approximates the circle.
  expect(area).toBeCloseTo(26.35, 1);
});

test('a column in a corner is part of the outline', () => {
  const corners = [at(0, 0), at(4, 0), at(4, 3), at(0, 3)];
  const column: PlanElement = {
    ...planWall('c', at(0, 0), at(1, 0), {}),
    type: 'Column',
    wall: undefined,
    cut: [[at(0, 0), at(0.5, 0), at(0.5, 0.5), at(0, 0.5)]],
  } as PlanElement;
  const { ring, exact, area } = areaOf([...wallsAround(corners), column], at(2, 1));
  expect(ring).toHaveLength(6);
  expect(exact.filter((isExact) => !isExact)).toHaveLength(2);
  expect(area).toBeCloseTo(3.8 * 2.8 - 0.4 * 0.4, 1);
});
