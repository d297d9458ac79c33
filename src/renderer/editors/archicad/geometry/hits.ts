import type { PlanElement, PlanPoint } from '../../../../shared/cad/plan';
import { arcFromChord, normalizedAngle, pointOnCircle } from '../../../../shared/geometry/arcs';
import { nearestOnArc } from '../../../../shared/geometry/curves';
import { pointDistance, pointSegmentDistance } from '../../../../shared/geometry/rings';
import type { ElementLookup } from '../../../plans/planTypes';
import type { EditHit } from '../editorTypes';
import {
  type Contour,
  dimensionLineExtent,
  elementContours,
  type PointPair,
  polylineSegments,
  ringEdges,
  segmentArcAngle,
  straightSegment,
} from './contours';
import { elementHotspots } from './hotspots';

/**
 * Returns the distance of a point from a segment or arc. As in this whole file, lengths and tolerances are in
 * metres.
 */
export function distanceToCurve(point: PlanPoint, a: PlanPoint, b: PlanPoint, angle: number): number {
  const arc = arcFromChord(a, b, angle);
  if (!arc) return pointSegmentDistance(point, a, b);
  const { c, r, a0, sweep } = arc;
  const turned = Math.atan2(point.y - c.y, point.x - c.x) - a0;
  const isBeside = normalizedAngle(sweep > 0 ? turned : -turned) <= Math.abs(sweep);
  return isBeside
    ? Math.abs(pointDistance(point, c) - r)
    : Math.min(pointDistance(point, a), pointDistance(point, b));
}

/** Returns the point of a segment or arc that is nearest to another point. */
export function nearestOnCurve(point: PlanPoint, a: PlanPoint, b: PlanPoint, angle: number): PlanPoint {
  const arc = arcFromChord(a, b, angle);
  return arc ? nearestOnArc(arc, point) : footOn([a, b], point);
}

function footOn([a, b]: PointPair, point: PlanPoint): PlanPoint {
  const dx = b.x - a.x;
  const dy = b.y - a.y;
  const squared = dx * dx + dy * dy;
  const along = squared < 1e-12 ? 0 : ((point.x - a.x) * dx + (point.y - a.y) * dy) / squared;
  const share = Math.min(1, Math.max(0, along));
  return { x: a.x + dx * share, y: a.y + dy * share };
}

/** Returns the nearest item within the tolerance. Of equally distant ones, the last is returned. */
function nearest<Item>(
  items: readonly Item[],
  tolerance: number,
  distanceTo: (item: Item) => number,
): Item | null {
  let best: Item | null = null;
  let least = tolerance;
  for (const item of items) {
    const distance = distanceTo(item);
    if (distance <= least) [best, least] = [item, distance];
  }
  return best;
}

/**
 * Returns the index of the witness line at a point. On the dimension line itself it returns null, because
 * that line is selected as a whole.
 */
export function nearestWitness(
  { dimension }: PlanElement,
  point: PlanPoint,
  tolerance: number,
): number | null {
  const extent = dimension && dimensionLineExtent(dimension);
  if (!extent || pointSegmentDistance(point, ...extent) <= tolerance) return null;
  const witnesses = [...dimension.witnesses.entries()];
  const found = nearest(witnesses, tolerance, ([, { at, onLine }]) =>
    pointSegmentDistance(point, at, onLine),
  );
  return found?.[0] ?? null;
}

/**
 * Returns the part of an element at a point. Points take precedence over lines. If `contour` is given, only
 * this contour is tested.
 */
export function hitTestElement(
  element: PlanElement,
  point: PlanPoint,
  tolerance: number,
  contour?: number,
  lookup?: ElementLookup,
  scale?: number,
): EditHit | null {
  const { guid: id, dimension, mesh } = element;
  if (dimension) {
    const extent = dimensionLineExtent(dimension);
    // The ends of the witness lines can be grabbed separately.
    const isOnNode = dimension.witnesses.some(({ onLine }) => pointDistance(onLine, point) <= tolerance);
    if (!extent || isOnNode || pointSegmentDistance(point, ...extent) > tolerance) return null;
    return { id, kind: 'dimLine', a: extent[0], b: extent[1], at: footOn(extent, point) };
  }
  const straight = straightSegment(element);
  if (straight) return hitOfSegment(id, straight, point, tolerance);

  const contours = elementContours(element);
  const isSearched = (index: number) => (contour === undefined ? !(mesh && index === 0) : index === contour);
  const searched = [...contours.entries()].filter(([index]) => isSearched(index));
  const hit = hitOfVertex(id, searched, point, tolerance) ?? hitOfEdge(id, searched, point, tolerance);
  if (hit) return hit;
  if (contours.length > 0 && (contour !== undefined || !mesh)) return null;
  const { nodes } = elementHotspots(element, lookup, undefined, scale);
  const at = nodes.find((node) => pointDistance(node, point) <= tolerance);
  return at ? { id, kind: 'hotspot', at } : null;
}

function hitOfSegment(id: string, [a, b]: PointPair, point: PlanPoint, tolerance: number): EditHit | null {
  const isStart = pointDistance(point, a) <= pointDistance(point, b);
  const [at, other] = isStart ? [a, b] : [b, a];
  if (pointDistance(point, at) <= tolerance) {
    return { id, kind: 'end', which: isStart ? 'begCoordinate' : 'endCoordinate', at, other };
  }
  return pointSegmentDistance(point, a, b) <= tolerance ? { id, kind: 'body', a, b } : null;
}

type Numbered = readonly (readonly [contour: number, Contour])[];

function hitOfVertex(id: string, contours: Numbered, point: PlanPoint, tolerance: number): EditHit | null {
  const vertices = contours.flatMap(([contour, { pts }]) =>
    pts.map((at, index) => ({ id, kind: 'vertex' as const, contour, index, at })),
  );
  return nearest(vertices, tolerance, ({ at }) => pointDistance(at, point));
}

function hitOfEdge(id: string, contours: Numbered, point: PlanPoint, tolerance: number): EditHit | null {
  const edges = contours.flatMap(([contour, { pts, arcs, closed }]) =>
    (closed ? ringEdges(pts) : polylineSegments(pts)).map(([a, b], index) => {
      const angle = segmentArcAngle(arcs, index);
      return { id, kind: 'edge' as const, contour, index, a, b, angle };
    }),
  );
  return nearest(edges, tolerance, ({ a, b, angle }) => distanceToCurve(point, a, b, angle));
}

/** Returns the segment at a point, with the midpoint that the pointer can snap to. */
export function hitSnapPoints(
  element: PlanElement,
  point: PlanPoint,
  tolerance: number,
): { readonly a: PlanPoint; readonly b: PlanPoint; readonly mid: PlanPoint } | null {
  const hit = hitTestElement(element, point, tolerance);
  const middle = (a: PlanPoint, b: PlanPoint) => ({ a, b, mid: { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 } });
  switch (hit?.kind) {
    case 'end':
      return middle(hit.at, hit.other);
    case 'body':
      return middle(hit.a, hit.b);
    case 'edge': {
      const { a, b, angle } = hit;
      const arc = arcFromChord(a, b, angle);
      return arc ? { a, b, mid: pointOnCircle(arc.c, arc.r, arc.a0 + arc.sweep / 2) } : middle(a, b);
    }
    default:
      return null;
  }
}
