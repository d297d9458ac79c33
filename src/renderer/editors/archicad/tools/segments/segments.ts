import type { PlanPoint, PlanRing } from '../../../../../shared/cad/plan';
import {
  arcEndTangent,
  arcFromChord,
  arcThroughSweep,
  arcToPolyArc,
  circleThrough3,
  segmentNormal,
  tangentArc,
} from '../../../../../shared/geometry/arcs';
import { signedArea } from '../../../../../shared/geometry/rings';
import { unitVector } from '../../geometry/points';

export interface DrawnSegment {
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  /** 0 where it is straight; positive to the left of its chord, seen from a. */
  readonly arcAngle: number;
}

export const straight = (a: PlanPoint, b: PlanPoint): DrawnSegment => ({ a, b, arcAngle: 0 });

/** Clockwise and from its first corner on, so that walls have their outer faces outside. */
function clockwise(ring: PlanRing): PlanRing {
  const [first, ...rest] = ring;
  return first && signedArea(ring) > 0 ? [first, ...rest.reverse()] : ring;
}

export const cornerRectangle = (a: PlanPoint, b: PlanPoint): PlanRing =>
  clockwise([a, { x: b.x, y: a.y }, b, { x: a.x, y: b.y }]);

/** The vector from the base, through a and b, to the point. */
function depthVector(a: PlanPoint, b: PlanPoint, point: PlanPoint): PlanPoint {
  const normal = segmentNormal(a, b);
  const depth = (point.x - a.x) * normal.x + (point.y - a.y) * normal.y;
  return { x: normal.x * depth, y: normal.y * depth };
}

/** On the base from a to b, as deep as the point lies aside of it. */
export function baseDepthRectangle(a: PlanPoint, b: PlanPoint, point: PlanPoint): PlanRing {
  const { x, y } = depthVector(a, b, point);
  return clockwise([a, b, { x: b.x + x, y: b.y + y }, { x: a.x + x, y: a.y + y }]);
}

/** Where a typed length leads: straight away from the base of a rotated rectangle, else towards the pointer. */
export function typedTarget(method: string, points: readonly PlanPoint[], pointer: PlanPoint): PlanPoint {
  const [a, b] = points;
  if (method !== 'rotatedRect' || !a || !b) return pointer;
  const { x, y } = depthVector(a, b, pointer);
  return { x: b.x + x, y: b.y + y };
}

function edgesOf(ring: PlanRing): readonly DrawnSegment[] {
  return ring.map((point, at) => straight(point, ring[(at + 1) % ring.length] ?? point));
}

/** From the end of a segment on in its direction; straight where the point lies ahead or behind. */
export function continued(previous: DrawnSegment | undefined, to: PlanPoint): DrawnSegment | null {
  if (!previous) return null;
  const { a, b, arcAngle } = previous;
  const curve = arcFromChord(a, b, arcAngle);
  const tangent = curve ? arcEndTangent(curve) : unitVector({ x: b.x - a.x, y: b.y - a.y });
  const arc = tangent && tangentArc(b, tangent, to);
  return arc ? { a: b, b: to, arcAngle: arc.sweep } : straight(b, to);
}

/** How many points have to be given before the one that completes the shape. */
const POINTS_BEFORE_LAST: Readonly<Record<string, 1 | 2>> = {
  single: 1,
  rectangle: 1,
  rotatedRect: 2,
  arcCentre: 2,
  arc3: 2,
};

/**
 * What a click at the point would make of the points before it; null while more are needed, and always for a chain.
 * `sweep` is how far an arc about a centre has turned so far.
 */
export function completedShape(
  method: string,
  points: readonly PlanPoint[],
  at: PlanPoint,
  sweep: number,
): readonly DrawnSegment[] | null {
  const [first, second = at] = points;
  if (!first || points.length !== POINTS_BEFORE_LAST[method]) return null;
  switch (method) {
    case 'rectangle':
      return edgesOf(cornerRectangle(first, at));
    case 'rotatedRect':
      return edgesOf(baseDepthRectangle(first, second, at));
    case 'arcCentre': {
      const { p, q, arcAngle } = arcToPolyArc(arcThroughSweep(first, second, at, sweep));
      return [{ a: p, b: q, arcAngle }];
    }
    case 'arc3': {
      const arc = circleThrough3(first, at, second);
      return arc ? [{ a: first, b: second, arcAngle: arc.sweep }] : [];
    }
    default:
      return [straight(first, at)];
  }
}
