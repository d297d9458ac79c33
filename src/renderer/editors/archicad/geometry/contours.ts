import type {
  DimensionBlock,
  OutlineArc,
  PlanElement,
  PlanOutline,
  PlanPoint,
  PlanRing,
} from '../../../../shared/cad/plan';
import { arcFromChord, arcPoints } from '../../../../shared/geometry/arcs';
import { projectionInterval, signedArea } from '../../../../shared/geometry/rings';
import { unitVector } from './points';

export type PointPair = readonly [a: PlanPoint, b: PlanPoint];

/** A ring of an element, or an open line, with its curved segments. */
export interface Contour {
  readonly pts: PlanRing;
  readonly arcs: readonly OutlineArc[];
  readonly closed: boolean;
}

/** Removes a last point that repeats the first. */
export function openRing(points: PlanRing): PlanRing {
  const first = points[0];
  const last = points.at(-1);
  const repeats = points.length > 1 && first?.x === last?.x && first?.y === last?.y;
  return repeats ? points.slice(0, -1) : points;
}

export function polylineSegments(points: PlanRing): PointPair[] {
  const pairs: PointPair[] = [];
  let from: PlanPoint | undefined;
  for (const to of points) {
    if (from) pairs.push([from, to]);
    from = to;
  }
  return pairs;
}

export function ringEdges(points: PlanRing): PointPair[] {
  const ring = openRing(points);
  const first = ring[0];
  return first && ring.length >= 2 ? polylineSegments([...ring, first]) : [];
}

const outlineOf = ({ slab, hatch, zone, roof }: PlanElement): PlanOutline | undefined =>
  slab ?? roof ?? hatch ?? zone;

/** Returns the ends of a straight wall, a beam or a line. */
export function straightSegment({ wall, beam, line }: PlanElement): PointPair | null {
  if (wall) return wall.arc ? null : [wall.a, wall.b];
  const ends = beam ?? line;
  return ends ? [ends.begin, ends.end] : null;
}

/** Returns the segments of an element. Curved edges are replaced by their chords. */
export function elementSegments(element: PlanElement): PointPair[] {
  const straight = straightSegment(element);
  if (straight) return [straight];
  if (element.polyline) return polylineSegments(element.polyline.points);
  const area = outlineOf(element);
  return area ? [area.outline, ...area.holes].flatMap(ringEdges) : [];
}

export function isLinearElement(element: PlanElement): boolean {
  return straightSegment(element) !== null || element.polyline !== undefined;
}

/**
 * Returns the contour of a polyline. If it ends at its start, it becomes a ring without the repeated point.
 */
export function polylineContour(points: PlanRing, arcs: readonly OutlineArc[]): Contour {
  const ring = openRing(points);
  const closed = ring.length < points.length && ring.length >= 3;
  return { pts: closed ? ring : points, arcs, closed };
}

/** Returns the outline followed by the holes. */
export function elementContours(element: PlanElement): Contour[] {
  if (element.polyline) return [polylineContour(element.polyline.points, element.polyline.arcs ?? [])];
  const area = outlineOf(element) ?? element.mesh;
  if (!area) return [];
  const { outline, holes, arcs, holeArcs } = area;
  return [
    { pts: openRing(outline), arcs: arcs ?? [], closed: true },
    ...holes.map((hole, at) => ({ pts: openRing(hole), arcs: holeArcs?.[at] ?? [], closed: true })),
  ];
}

export function segmentArcAngle(arcs: readonly OutlineArc[], segment: number): number {
  return arcs.find(({ b }) => b === segment)?.angle ?? 0;
}

/**
 * Whether the outside of a contour lies to the right of its edges. For a hole, the outside of the area is
 * inside the contour.
 */
export function outwardIsRight(points: PlanRing, contour: number): boolean {
  return signedArea(points) > 0 === (contour === 0);
}

/** Sine of the largest angle, 0.06°, between lines that count as parallel. Rounding turns short lines slightly. */
const PARALLEL = 0.001;

/** Whether two lines are parallel but for rounding, so that they have no useful intersection. */
export function areParallel([a, b]: PointPair, [c, d]: PointPair): boolean {
  const rx = b.x - a.x;
  const ry = b.y - a.y;
  const sx = d.x - c.x;
  const sy = d.y - c.y;
  return Math.abs(rx * sy - ry * sx) <= PARALLEL * Math.hypot(rx, ry) * Math.hypot(sx, sy);
}

/**
 * Returns the intersection of the lines through `a` and `b` and through `c` and `d`. `t` and `u` are its
 * positions on them, from 0 at the first point to 1 at the second.
 */
export function segmentIntersection(
  a: PlanPoint,
  b: PlanPoint,
  c: PlanPoint,
  d: PlanPoint,
): { readonly t: number; readonly u: number; readonly at: PlanPoint } | null {
  const rx = b.x - a.x;
  const ry = b.y - a.y;
  const sx = d.x - c.x;
  const sy = d.y - c.y;
  const cross = rx * sy - ry * sx;
  if (Math.abs(cross) < 1e-12) return null;
  const x = c.x - a.x;
  const y = c.y - a.y;
  const t = (x * sy - y * sx) / cross;
  return { t, u: (x * ry - y * rx) / cross, at: { x: a.x + rx * t, y: a.y + ry * t } };
}

/** Returns the part of the dimension line between the first and the last witness line. */
export function dimensionLineExtent({ direction, linePos, witnesses }: DimensionBlock): PointPair | null {
  const along = unitVector(direction);
  if (!along || witnesses.length === 0) return null;
  const [from, to] = projectionInterval(
    witnesses.map(({ onLine }) => ({ x: onLine.x - linePos.x, y: onLine.y - linePos.y })),
    along,
  );
  const at = (distance: number) => ({
    x: linePos.x + along.x * distance,
    y: linePos.y + along.y * distance,
  });
  return [at(from), at(to)];
}

/** Returns the edges that meet at a point of a contour. Curved edges consist of many points. */
export function vertexEdges({ pts, arcs, closed }: Contour, index: number): PlanRing[] {
  const edge = (segment: number): PlanRing[] => {
    const from = (segment + pts.length) % pts.length;
    const a = pts[from];
    const b = pts[(from + 1) % pts.length];
    if (!a || !b) return [];
    const arc = arcFromChord(a, b, segmentArcAngle(arcs, from));
    return [arc ? arcPoints(arc) : [a, b]];
  };
  return [
    ...(closed || index > 0 ? edge(index - 1) : []),
    ...(closed || index < pts.length - 1 ? edge(index) : []),
  ];
}
