import type { PlanPoint, PlanRing } from '../cad/plan';
import { type Bounds2, boundsContain } from './bounds';
import { eachEdge, type Polygon, pointInRing } from './rings';

/** Whether a polygon and a rectangle have a point in common. */
export function polygonTouchesRect(polygon: Polygon, rect: Bounds2): boolean {
  if (polygon.some((ring) => ring.some((point) => boundsContain(rect, point)))) return true;
  if (polygon.some((ring) => someEdge(ring, (a, b) => segmentTouchesRect(a, b, rect)))) return true;
  return insideOddRings({ x: rect.minX, y: rect.minY }, polygon);
}

function segmentTouchesRect(a: PlanPoint, b: PlanPoint, rect: Bounds2): boolean {
  const dx = b.x - a.x;
  const dy = b.y - a.y;
  let from = 0;
  let to = 1;
  // For each side of the rectangle: how fast the segment approaches that side, and the distance from its
  // start to the side.
  for (const [leaving, room] of [
    [-dx, a.x - rect.minX],
    [dx, rect.maxX - a.x],
    [-dy, a.y - rect.minY],
    [dy, rect.maxY - a.y],
  ] as const) {
    if (leaving === 0) {
      if (room < 0) return false;
    } else if (leaving < 0) from = Math.max(from, room / leaving);
    else to = Math.min(to, room / leaving);
    if (from > to) return false;
  }
  return true;
}

/** Whether two segments have a point in common. Touching ends and overlapping segments count. */
export function segmentsIntersect(a1: PlanPoint, a2: PlanPoint, b1: PlanPoint, b2: PlanPoint): boolean {
  const side = (p: PlanPoint, q: PlanPoint, r: PlanPoint) =>
    (q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x);
  const ofB1 = side(a1, a2, b1);
  const ofB2 = side(a1, a2, b2);
  const ofA1 = side(b1, b2, a1);
  const ofA2 = side(b1, b2, a2);
  if (ofB1 * ofB2 < 0 && ofA1 * ofA2 < 0) return true;
  const between = (p: PlanPoint, q: PlanPoint, r: PlanPoint) =>
    r.x >= Math.min(p.x, q.x) &&
    r.x <= Math.max(p.x, q.x) &&
    r.y >= Math.min(p.y, q.y) &&
    r.y <= Math.max(p.y, q.y);
  return (
    (ofB1 === 0 && between(a1, a2, b1)) ||
    (ofB2 === 0 && between(a1, a2, b2)) ||
    (ofA1 === 0 && between(b1, b2, a1)) ||
    (ofA2 === 0 && between(b1, b2, a2))
  );
}

export function segmentCrossesRing(a: PlanPoint, b: PlanPoint, ring: PlanRing): boolean {
  return someEdge(ring, (from, to) => segmentsIntersect(a, b, from, to));
}

export function polygonsOverlap(polygon: Polygon, ring: PlanRing): boolean {
  if (polygon.some((part) => part.some((point) => pointInRing(point, ring)))) return true;
  if (polygon.some((part) => someEdge(part, (a, b) => segmentCrossesRing(a, b, ring)))) return true;
  return ring[0] !== undefined && insideOddRings(ring[0], polygon);
}

function insideOddRings(point: PlanPoint, polygon: Polygon): boolean {
  return polygon.filter((ring) => ring.length >= 3 && pointInRing(point, ring)).length % 2 === 1;
}

function someEdge(ring: PlanRing, test: (a: PlanPoint, b: PlanPoint) => boolean): boolean {
  let found = false;
  eachEdge(ring, (a, b) => {
    found ||= test(a, b);
  });
  return found;
}
