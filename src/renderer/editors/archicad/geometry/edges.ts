import type { OutlineArc, PlanElement, PlanPoint, PlanRing } from '../../../../shared/cad/plan';
import { arcFromChord } from '../../../../shared/geometry/arcs';
import { pointDistance, pointSegmentDistance } from '../../../../shared/geometry/rings';
import {
  elementContours,
  elementSegments,
  outwardIsRight,
  type PointPair,
  ringEdges,
  segmentArcAngle,
  segmentIntersection,
} from './contours';

/** Part of an element that can be trimmed. */
export interface SplitPiece {
  readonly piece: PointPair;
  /** Segments of other elements at the ends of the part. */
  readonly cuts: readonly PointPair[];
}

/**
 * Returns the part of an element between the elements that cross it on either side of a point, or null if
 * none does.
 */
export function splitPieceAt(
  element: PlanElement,
  elements: readonly PlanElement[],
  point: PlanPoint,
): SplitPiece | null {
  let segment: PointPair | null = null;
  let least = Number.POSITIVE_INFINITY;
  for (const [a, b] of elementSegments(element)) {
    const distance = pointSegmentDistance(point, a, b);
    if (pointDistance(a, b) >= 1e-6 && distance < least) [segment, least] = [[a, b], distance];
  }
  if (!segment) return null;
  const [a, b] = segment;
  const dx = b.x - a.x;
  const dy = b.y - a.y;
  const at = Math.min(1, Math.max(0, ((point.x - a.x) * dx + (point.y - a.y) * dy) / (dx * dx + dy * dy)));

  const crossings = elements
    .filter(({ guid }) => guid !== element.guid)
    .flatMap(elementSegments)
    .flatMap((cut) => {
      const found = segmentIntersection(a, b, ...cut);
      if (!found || found.u < -1e-9 || found.u > 1 + 1e-9 || found.t <= 1e-6 || found.t >= 1 - 1e-6)
        return [];
      return [{ ...found, cut }];
    })
    .sort((one, other) => one.t - other.t);
  const before = crossings.findLast(({ t }) => t < at);
  const after = crossings.find(({ t }) => t > at);
  const cuts = [before, after].flatMap((crossing) => (crossing ? [crossing.cut] : []));
  return cuts.length > 0 ? { piece: [before?.at ?? a, after?.at ?? b], cuts } : null;
}

export interface OutlineEdge {
  readonly contour: number;
  readonly edge: number;
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  /** Unit vector that points out of the element's area. */
  readonly outward: PlanPoint;
}

/** Returns the edges of an area. Curved edges are replaced by their chords. */
export function outlineEdges(element: PlanElement): OutlineEdge[] {
  if (element.mesh || element.polyline) return [];
  return elementContours(element).flatMap(({ pts }, contour) => {
    if (pts.length < 3) return [];
    const isRight = outwardIsRight(pts, contour);
    return ringEdges(pts).map(([a, b], edge) => ({
      contour,
      edge,
      a,
      b,
      outward: outwardNormal(a, b, isRight),
    }));
  });
}

function outwardNormal(a: PlanPoint, b: PlanPoint, isRight: boolean): PlanPoint {
  const length = (pointDistance(a, b) || 1) * (isRight ? 1 : -1);
  return { x: (b.y - a.y) / length, y: -(b.x - a.x) / length };
}

export function nearestOutlineEdge(
  element: PlanElement,
  point: PlanPoint,
  tolerance: number,
): OutlineEdge | null {
  let best: OutlineEdge | null = null;
  let least = tolerance;
  for (const edge of outlineEdges(element)) {
    const distance = pointSegmentDistance(point, edge.a, edge.b);
    if (distance < least || (distance === least && !best)) [best, least] = [edge, distance];
  }
  return best;
}

/** Line or circle on which an edge lies after it has been offset. */
export type OffsetCurve =
  | { readonly line: true; readonly p: PlanPoint; readonly d: PlanPoint }
  | { readonly line: false; readonly c: PlanPoint; readonly r: number };

/** Returns the intersection closest to `near`, or null if the curves don't meet. */
function intersectOffsetCurves(a: OffsetCurve, b: OffsetCurve, near: PlanPoint): PlanPoint | null {
  const [first, second] = meetings(a, b);
  if (!first || !second) return first ?? null;
  return pointDistance(second, near) < pointDistance(first, near) ? second : first;
}

function meetings(a: OffsetCurve, b: OffsetCurve): PlanPoint[] {
  if (a.line) return b.line ? lineAndLine(a, b) : lineAndCircle(a, b);
  return b.line ? lineAndCircle(b, a) : circleAndCircle(a, b);
}

type Line = Extract<OffsetCurve, { line: true }>;
type Circle = Extract<OffsetCurve, { line: false }>;

function lineAndLine(a: Line, b: Line): PlanPoint[] {
  const cross = a.d.x * b.d.y - a.d.y * b.d.x;
  if (Math.abs(cross) < 1e-9) return [];
  const along = ((b.p.x - a.p.x) * b.d.y - (b.p.y - a.p.y) * b.d.x) / cross;
  return [{ x: a.p.x + a.d.x * along, y: a.p.y + a.d.y * along }];
}

function lineAndCircle({ p, d }: Line, { c, r }: Circle): PlanPoint[] {
  const wx = p.x - c.x;
  const wy = p.y - c.y;
  const along = wx * d.x + wy * d.y;
  const squared = along * along - (wx * wx + wy * wy - r * r);
  if (squared < -1e-9) return [];
  const root = Math.sqrt(Math.max(0, squared));
  return [-along - root, -along + root].map((s) => ({ x: p.x + d.x * s, y: p.y + d.y * s }));
}

function circleAndCircle(a: Circle, b: Circle): PlanPoint[] {
  const distance = pointDistance(a.c, b.c);
  const meets = distance >= 1e-9 && distance <= a.r + b.r + 1e-9 && distance >= Math.abs(a.r - b.r) - 1e-9;
  if (!meets) return [];
  const along = (distance * distance + a.r * a.r - b.r * b.r) / (2 * distance);
  const aside = Math.sqrt(Math.max(0, a.r * a.r - along * along));
  const l = (b.c.x - a.c.x) / distance;
  const m = (b.c.y - a.c.y) / distance;
  const base = { x: a.c.x + l * along, y: a.c.y + m * along };
  return [
    { x: base.x - m * aside, y: base.y + l * aside },
    { x: base.x + m * aside, y: base.y - l * aside },
  ];
}

/**
 * Moves all edges of a contour outwards, or inwards for a negative distance. Returns null if that is
 * impossible.
 */
export function offsetPolygon(
  points: PlanRing,
  arcs: readonly OutlineArc[],
  distance: number,
  contour: number,
): { readonly pts: PlanRing; readonly arcs: readonly OutlineArc[] } | null {
  const count = points.length;
  if (count < 3) return null;
  const isRight = outwardIsRight(points, contour);
  const edges: { readonly curve: OffsetCurve; readonly from: PlanPoint; readonly moved: PlanPoint }[] = [];
  for (const [index, from] of points.entries()) {
    const to = points[(index + 1) % count] ?? from;
    const normal = outwardNormal(from, to, isRight);
    const moved = { x: from.x + normal.x * distance, y: from.y + normal.y * distance };
    const curve = offsetCurve(from, to, segmentArcAngle(arcs, index), moved, isRight ? distance : -distance);
    if (!curve) return null;
    edges.push({ curve, from, moved });
  }
  const pts = edges.map(({ curve, from, moved }, index) => {
    const before = edges.at(index - 1)?.curve ?? curve;
    return intersectOffsetCurves(before, curve, moved) ?? pointWithout(before, curve, from) ?? moved;
  });
  return {
    pts,
    arcs: arcs.map((arc) => {
      const curve = edges[arc.b]?.curve;
      const from = pts[arc.b];
      const to = pts[(arc.b + 1) % count];
      if (!curve || curve.line || !from || !to) return arc;
      return { ...arc, angle: sweepBetween(from, to, curve.c, arc.angle) };
    }),
  };
}

function offsetCurve(
  from: PlanPoint,
  to: PlanPoint,
  angle: number,
  moved: PlanPoint,
  toRight: number,
): OffsetCurve | null {
  const arc = arcFromChord(from, to, angle);
  if (arc) {
    // The centre of a counter-clockwise arc lies on its left side.
    const r = arc.r + toRight * Math.sign(arc.sweep);
    return r > 1e-6 ? { line: false, c: arc.c, r } : null;
  }
  const length = pointDistance(from, to);
  if (length < 1e-9) return null;
  return { line: true, p: moved, d: { x: (to.x - from.x) / length, y: (to.y - from.y) / length } };
}

/**
 * Returns the new corner between two edges that continued each other smoothly and no longer intersect. It
 * lies on the circle of the arc, in the direction of the old corner.
 */
function pointWithout(before: OffsetCurve, curve: OffsetCurve, from: PlanPoint): PlanPoint | null {
  const circle = curve.line ? before : curve;
  if (circle.line) return null;
  const reach = pointDistance(circle.c, from);
  if (reach <= 1e-9) return null;
  const factor = circle.r / reach;
  return {
    x: circle.c.x + (from.x - circle.c.x) * factor,
    y: circle.c.y + (from.y - circle.c.y) * factor,
  };
}

/** Returns the angle from one point to another around a centre, in the direction of the former sweep. */
function sweepBetween(from: PlanPoint, to: PlanPoint, centre: PlanPoint, former: number): number {
  const angleOf = ({ x, y }: PlanPoint) => Math.atan2(y - centre.y, x - centre.x);
  const turn = 2 * Math.PI;
  const angle = angleOf(to) - angleOf(from);
  if (former > 0) return angle > 0 ? angle : angle + turn;
  return angle < 0 ? angle : angle - turn;
}
