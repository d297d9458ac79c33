import { expect, test } from 'vitest';
import { boundsIsEmpty, EMPTY_BOUNDS, extendBounds, growBounds } from './bounds';
import { mergedOutlineEdges } from './mergedOutlineEdges';
import { polygonsOverlap, polygonTouchesRect, segmentsIntersect } from './overlap';
import {
  areaWithoutHoles,
  circlePolygon,
  longestEdgeDirection,
  orientedRectangle,
  pointInPolygonWithHoles,
  pointSegmentDistance,
  projectionInterval,
  ringCentroid,
  signedArea,
} from './rings';

const at = (x: number, y: number) => ({ x, y });
const square = (x: number, y: number, size: number) => [
  at(x, y),
  at(x + size, y),
  at(x + size, y + size),
  at(x, y + size),
];
const rect = (minX: number, minY: number, maxX: number, maxY: number) => ({ minX, minY, maxX, maxY });

test('bounds are empty at first and grow with each point', () => {
  expect(boundsIsEmpty(EMPTY_BOUNDS)).toBe(true);
  expect(boundsIsEmpty({ ...rect(0, 0, 1, 1), minX: Number.NaN })).toBe(true);
  const point = extendBounds(EMPTY_BOUNDS, [at(3, 4)]);
  expect(boundsIsEmpty(point)).toBe(false);
  expect(growBounds(point, 1)).toEqual(rect(2, 3, 4, 5));
});

test('areas and centroids are right for clockwise, closed and flat rings, and far from the origin', () => {
  const ring = square(0, 0, 2);
  expect([signedArea(ring), signedArea([...ring].reverse()), signedArea([...ring, at(0, 0)])]).toEqual([
    4, -4, 4,
  ]);
  expect(areaWithoutHoles(ring, [square(0, 0, 1)])).toBe(3);
  expect(areaWithoutHoles(ring, [square(0, 0, 3)])).toBe(0);
  expect(ringCentroid([...ring, at(0, 0)])).toEqual(at(1, 1));
  expect(ringCentroid([at(0, 0), at(1, 0), at(5, 0)])).toEqual(at(2, 0));
  expect(ringCentroid([])).toEqual(at(0, 0));
  expect(ringCentroid(square(4e6, 5e6, 0.1)).x).toBeCloseTo(4e6 + 0.05, 6);
});

test('holes don’t belong to an area, but a rectangle inside it touches the area', () => {
  const ring = square(0, 0, 10);
  const hole = square(4, 4, 4);
  expect(pointInPolygonWithHoles(at(1, 1), ring, [hole])).toBe(true);
  expect(pointInPolygonWithHoles(at(5, 5), ring, [hole])).toBe(false);
  const touches = (...sides: Parameters<typeof rect>) => polygonTouchesRect([ring, hole], rect(...sides));
  expect(touches(1, 1, 2, 2)).toBe(true);
  expect(touches(5, 5, 6, 6)).toBe(false);
  expect(touches(10, 10, 12, 12)).toBe(true);
  expect(touches(-1, 2, 11, 3)).toBe(true);
  expect(touches(11, 0, 12, 10)).toBe(false);
  expect(polygonsOverlap([ring, hole], square(1, 1, 1))).toBe(true);
  expect(polygonsOverlap([ring, hole], square(5, 5, 1))).toBe(false);
  expect(polygonsOverlap([square(1, 1, 1)], ring)).toBe(true);
});

test('segments that touch at their ends or overlap intersect', () => {
  expect(segmentsIntersect(at(0, 0), at(2, 2), at(0, 2), at(2, 0))).toBe(true);
  expect(segmentsIntersect(at(0, 0), at(1, 0), at(1, 0), at(1, 5))).toBe(true);
  expect(segmentsIntersect(at(0, 0), at(2, 0), at(1, 0), at(3, 0))).toBe(true);
  expect(segmentsIntersect(at(0, 0), at(1, 0), at(2, 0), at(3, 0))).toBe(false);
  expect(pointSegmentDistance(at(5, 3), at(0, 0), at(1, 0))).toBe(5);
  expect(pointSegmentDistance(at(3, 4), at(0, 0), at(0, 0))).toBe(5);
});

test('returns the longest edge, projections, rotated rectangles and circles', () => {
  expect(longestEdgeDirection([[at(1, 1), at(1, 1)]])).toBeNull();
  expect(longestEdgeDirection([[at(0, 0), at(0, 3), at(1, 3), at(1, 0)]])).toEqual(at(0, 1));
  expect(projectionInterval(square(1, 1, 2), at(0, -1))).toEqual([-3, -1]);
  const [corner] = orientedRectangle(at(1, 1), 2, 4, Math.PI / 2);
  expect([corner?.x, corner?.y]).toEqual([expect.closeTo(3), expect.closeTo(0)]);
  expect(Math.abs(signedArea(circlePolygon(at(0, 0), 1, 360)))).toBeCloseTo(Math.PI, 3);
});

test('rings of one group lose their shared edges; between groups, one edge remains on the higher level', () => {
  const edges = (groups: readonly string[]) => {
    const items = groups.map((group, index) => ({ ring: square(index, 0, 1), group, level: index + 3 }));
    return mergedOutlineEdges(items);
  };
  expect(edges(['a', 'a'])).toHaveLength(6);
  expect(edges(['a', 'b'])).toHaveLength(7);
  // Edges that several rings share are listed first.
  expect(edges(['a', 'b'])[0]).toMatchObject({ a: at(1, 0), b: at(1, 1), level: 4 });

  // All three rings are identical, and the group of the first one decides.
  const stacked = (...groups: readonly string[]) =>
    mergedOutlineEdges(groups.map((group) => ({ ring: square(0, 0, 1), group }))).length;
  expect([stacked('a', 'b', 'b'), stacked('a', 'b', 'a')]).toEqual([4, 0]);

  const nearby = square(1.00003, 0, 1);
  expect(
    mergedOutlineEdges([
      { ring: square(0, 0, 1), group: 'a' },
      { ring: nearby, group: 'a' },
    ]),
  ).toHaveLength(6);
  const notched = [...square(0, 0, 1), at(0, 0.00005)];
  expect(mergedOutlineEdges([{ ring: notched, group: 'a' }])).toHaveLength(4);
});
