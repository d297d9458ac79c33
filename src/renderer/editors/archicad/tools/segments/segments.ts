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
import type { DrawingSurface } from '../../../../plans/draw/screen';
import { drawSideLengths } from '../../../../plans/tools/dimensionLines';
import type { ToolContext } from '../../../../plans/tools/toolTypes';
import { unitVector } from '../../geometry/points';

export interface DrawnSegment {
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  /** 0 for a straight segment; positive if it turns left on the way from `a` to `b`. */
  readonly arcAngle: number;
}

export const straight = (a: PlanPoint, b: PlanPoint): DrawnSegment => ({ a, b, arcAngle: 0 });

/** Orders the corners clockwise, starting with the same one, so that walls have their outer faces outside. */
function clockwise(ring: PlanRing): PlanRing {
  const [first, ...rest] = ring;
  return first && signedArea(ring) > 0 ? [first, ...rest.reverse()] : ring;
}

export const OPPOSITE_CORNER = 'Click the opposite corner · type the horizontal side, then the other';

export const cornerRectangle = (a: PlanPoint, b: PlanPoint): PlanRing =>
  clockwise([a, { x: b.x, y: a.y }, b, { x: a.x, y: b.y }]);

/** Returns the vector from the base line through `a` and `b` to the point. */
function depthVector(a: PlanPoint, b: PlanPoint, point: PlanPoint): PlanPoint {
  const normal = segmentNormal(a, b);
  const depth = (point.x - a.x) * normal.x + (point.y - a.y) * normal.y;
  return { x: normal.x * depth, y: normal.y * depth };
}

/** Returns the rectangle on the base from `a` to `b` whose depth reaches to the point. */
export function baseDepthRectangle(a: PlanPoint, b: PlanPoint, point: PlanPoint): PlanRing {
  const { x, y } = depthVector(a, b, point);
  return clockwise([a, b, { x: b.x + x, y: b.y + y }, { x: a.x + x, y: a.y + y }]);
}

/**
 * Returns the point towards which a typed length is measured. For the depth of a rotated rectangle it lies
 * perpendicular to the base, otherwise at the pointer.
 */
export function typedTarget(method: string, points: readonly PlanPoint[], pointer: PlanPoint): PlanPoint {
  const [a, b] = points;
  if (method !== 'rotatedRect' || !a || !b) return pointer;
  const { x, y } = depthVector(a, b, pointer);
  return { x: b.x + x, y: b.y + y };
}

/** Draws the sides of a rectangle if the user has typed one of them. */
export function drawTypedSides(
  surface: DrawingSurface,
  { typedSides }: Pick<ToolContext, 'typedSides'>,
  from: PlanPoint | undefined,
  to: PlanPoint | null,
): void {
  const typed = typedSides();
  if (!typed || !from || !to) return;
  const corner = { x: to.x, y: from.y };
  drawSideLengths(
    surface,
    [
      [from, corner],
      [corner, to],
    ],
    typed,
  );
}

function edgesOf(ring: PlanRing): readonly DrawnSegment[] {
  return ring.map((point, at) => straight(point, ring[(at + 1) % ring.length] ?? point));
}

/**
 * Returns an arc that continues the previous segment without a corner. The result is straight if the point
 * lies straight ahead or behind.
 */
export function continued(previous: DrawnSegment | undefined, to: PlanPoint): DrawnSegment | null {
  if (!previous) return null;
  const { a, b, arcAngle } = previous;
  const curve = arcFromChord(a, b, arcAngle);
  const tangent = curve ? arcEndTangent(curve) : unitVector({ x: b.x - a.x, y: b.y - a.y });
  const arc = tangent && tangentArc(b, tangent, to);
  return arc ? { a: b, b: to, arcAngle: arc.sweep } : straight(b, to);
}

/** Number of points before the one that completes the shape. */
const POINTS_BEFORE_LAST: Readonly<Record<string, 1 | 2>> = {
  single: 1,
  rectangle: 1,
  rotatedRect: 2,
  arcCentre: 2,
  arc3: 2,
};

/**
 * Returns the segments that a click at the point would complete. Returns null while more points are needed,
 * and always for a chain. `sweep` is the last sweep of an arc around a centre.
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
