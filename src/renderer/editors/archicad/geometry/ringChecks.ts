import type { PlanPoint, PlanRing } from '../../../../shared/cad/plan';
import { expandArcs } from '../../../../shared/geometry/arcs';
import { pointInRing, pointSegmentDistance } from '../../../../shared/geometry/rings';
import { type Contour, openRing, type PointPair, ringEdges, segmentIntersection } from './contours';

/** Checks how outlines and their holes may be positioned. Rings don't repeat their first point. */

/** Distance in metres below which a corner touches an edge. */
const TOUCHING = 1e-6;
/**
 * Angle in radians per segment of a curved edge. Smaller than for drawing, so that overlaps with holes are
 * found.
 */
export const CLIP_STEP = Math.PI / 72;

/** Returns the contour as a ring in which curved edges are divided into straight ones. */
export const contourRing = ({ pts, arcs, closed }: Pick<Contour, 'pts' | 'arcs' | 'closed'>): PlanRing =>
  expandArcs(pts, arcs, closed, CLIP_STEP);

export interface Crossing {
  readonly t: number;
  readonly u: number;
  readonly at: PlanPoint;
}

/** Returns the crossing of two segments. Segments that only touch or share an end don't cross. */
export function properCrossing([a, b]: PointPair, [c, d]: PointPair): Crossing | null {
  const found = segmentIntersection(a, b, c, d);
  return found && found.t > 0 && found.t < 1 && found.u > 0 && found.u < 1 ? found : null;
}

function ringsCross(a: PlanRing, b: PlanRing): boolean {
  const others = ringEdges(b);
  return ringEdges(a).some((edge) => others.some((other) => properCrossing(edge, other)));
}

export function distanceToRing(point: PlanPoint, ring: PlanRing): number {
  return Math.min(...ringEdges(ring).map(([a, b]) => pointSegmentDistance(point, a, b)));
}

export function isRingInside(ring: PlanRing, outer: PlanRing): boolean {
  return ring.every((point) => pointInRing(point, outer)) && !ringsCross(outer, ring);
}

/** Whether two rings touch, cross or contain each other. */
export function ringsTouch(a: PlanRing, b: PlanRing): boolean {
  const firstA = a[0];
  const firstB = b[0];
  if (!firstA || !firstB) return false;
  const comesNear = (ring: PlanRing, other: PlanRing) =>
    ring.some((point) => distanceToRing(point, other) < TOUCHING);
  return (
    comesNear(a, b) || comesNear(b, a) || ringsCross(a, b) || pointInRing(firstA, b) || pointInRing(firstB, a)
  );
}

/** Whether a ring touches itself, even if only a corner lies on another edge or corner. */
export function ringTouchesItself(ring: PlanRing): boolean {
  const edges = ringEdges(ring);
  const isNeighbour = (corner: number, edge: number) =>
    edge === corner || (edge + 1) % edges.length === corner;
  return openRing(ring).some((point, corner) =>
    edges.some(([a, b], edge) => !isNeighbour(corner, edge) && pointSegmentDistance(point, a, b) < TOUCHING),
  );
}

export function ringSelfCrosses(ring: PlanRing): boolean {
  const edges = ringEdges(ring);
  return edges.some((edge, at) => {
    // The last edge ends where the first one begins, so they aren't compared.
    const others = edges.slice(at + 2, at === 0 ? -1 : undefined);
    return others.some((other) => properCrossing(edge, other));
  });
}

/** Whether a ring neither crosses nor touches itself. */
export const isSoundRing = (ring: PlanRing): boolean => !ringTouchesItself(ring) && !ringSelfCrosses(ring);
