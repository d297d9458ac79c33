import type { OutlineArc, PlanElement, PlanPoint, PlanRing } from '../../../../shared/cad/plan';
import { arcPoints } from '../../../../shared/geometry/arcs';
import { pointDistance, pointSegmentDistance } from '../../../../shared/geometry/rings';
import {
  areParallel,
  elementContours,
  outwardIsRight,
  type PointPair,
  ringEdges,
  segmentArcAngle,
  segmentIntersection,
} from './contours';
import { type Course, courseCrossings, directionAt, elementCourses, shareAlong } from './curves';
import { distanceToCurve } from './hits';
import { contourRing, isSoundRing } from './ringChecks';

/** Part of an element that can be trimmed. */
export interface SplitPiece {
  readonly piece: PlanRing;
  /**
   * Lines that cut the element at the ends of the part: segments of other elements, or short tangents of their
   * curves.
   */
  readonly cuts: readonly PointPair[];
}

/** Half the length in metres of the tangent that replaces a curve. */
const TANGENT = 0.1;

/**
 * Returns the part of an element between the elements that cross it on either side of a point, or null if
 * none does.
 */
export function splitPieceAt(
  element: PlanElement,
  elements: readonly PlanElement[],
  point: PlanPoint,
): SplitPiece | null {
  let own: Course | null = null;
  let least = Number.POSITIVE_INFINITY;
  for (const course of elementCourses(element)) {
    const { a, b, arc } = course;
    const distance = distanceToCurve(point, a, b, arc?.sweep ?? 0);
    if (pointDistance(a, b) >= 1e-6 && distance < least) [own, least] = [course, distance];
  }
  if (!own) return null;
  const course = own;
  const clicked = shareAlong(course, point);

  const crossings = elements
    .filter(({ guid }) => guid !== element.guid)
    .flatMap(elementCourses)
    .flatMap((other) =>
      courseCrossings(course, other).map((at) => ({ at, share: shareAlong(course, at), other })),
    )
    .filter(({ share }) => share > 1e-6 && share < 1 - 1e-6)
    .sort((one, next) => one.share - next.share);
  const before = crossings.findLast(({ share }) => share < clicked);
  const after = crossings.find(({ share }) => share > clicked);
  const cuts = [before, after].flatMap((crossing) => (crossing ? [cutAt(crossing)] : []));
  if (cuts.length === 0) return null;
  return { piece: partOf(course, before, after), cuts };
}

function cutAt({ at, other }: { readonly at: PlanPoint; readonly other: Course }): PointPair {
  if (!other.arc) return [other.a, other.b];
  const { x, y } = directionAt(other, at);
  return [
    { x: at.x - x * TANGENT, y: at.y - y * TANGENT },
    { x: at.x + x * TANGENT, y: at.y + y * TANGENT },
  ];
}

interface End {
  readonly at: PlanPoint;
  readonly share: number;
}

/** Returns the points of a course between two of its points, or up to its own ends. */
function partOf({ a, b, arc }: Course, from?: End, to?: End): PlanRing {
  const start = from?.share ?? 0;
  const part = arc && {
    ...arc,
    a0: arc.a0 + arc.sweep * start,
    sweep: arc.sweep * ((to?.share ?? 1) - start),
  };
  return part ? arcPoints(part) : [from?.at ?? a, to?.at ?? b];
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

/** Minimum length in metres that the neighbours of a removed edge keep. */
const MIN_LENGTH = 0.001;

/**
 * Removes an edge by extending its neighbours until they meet. Returns null if they can't, or if the outline
 * would cross itself.
 */
export function removeEdgeAt(
  points: PlanRing,
  arcs: readonly OutlineArc[],
  edge: number,
): { readonly pts: PlanRing; readonly arcs: readonly OutlineArc[] } | null {
  const count = points.length;
  const at = (index: number) => (index + count) % count;
  const isCurved = (segment: number) => segmentArcAngle(arcs, at(segment)) !== 0;
  if (count < 4 || isCurved(edge - 1) || isCurved(edge + 1)) return null;
  const [before, from, to, after] = [edge - 1, edge, edge + 1, edge + 2].map((index) => points[at(index)]);
  if (!before || !from || !to || !after || areParallel([before, from], [to, after])) return null;
  const corner = segmentIntersection(before, from, to, after);
  if (!corner) return null;
  // A corner that lies behind the start of a neighbouring edge would reverse the direction of that edge.
  const { t, u } = corner;
  const isAhead =
    t * pointDistance(before, from) >= MIN_LENGTH && (1 - u) * pointDistance(to, after) >= MIN_LENGTH;
  const removedIndex = at(edge + 1);
  const changed = {
    pts: points.flatMap((point, index) =>
      index === removedIndex ? [] : [index === edge ? corner.at : point],
    ),
    arcs: arcs
      .filter(({ b }) => b !== edge)
      .map((arc) => (arc.b > removedIndex ? { ...arc, b: arc.b - 1, e: arc.b } : arc)),
  };
  const isSound = (pts: PlanRing, curves: readonly OutlineArc[]) =>
    isSoundRing(contourRing({ pts, arcs: curves, closed: true }));
  // An outline that crosses itself already may still be changed.
  return isAhead && (isSound(changed.pts, changed.arcs) || !isSound(points, arcs)) ? changed : null;
}
