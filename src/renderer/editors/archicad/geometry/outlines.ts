import type { PlanDocument, PlanElement, PlanPoint, PlanRing } from '../../../../shared/cad/plan';
import { primitiveBounds } from '../../../../shared/cad/primitiveBounds';
import {
  arcEndAfter,
  arcFromChord,
  arcPoints,
  ellipseArcPoints,
  expandArcs,
} from '../../../../shared/geometry/arcs';
import { type Bounds2, boundsIsEmpty, EMPTY_BOUNDS, extendBounds } from '../../../../shared/geometry/bounds';
import { elementContours, straightSegment } from './contours';
import { dropOwnedIds } from './openings';

/**
 * Returns the line that defines an element, such as the reference line of a wall. For a text it is a single
 * point, and for other elements empty.
 */
export function elementOutline(element: PlanElement): PlanRing {
  const straight = straightSegment(element);
  if (straight) return straight;
  const { wall, spline, arc, text, label, hotspot } = element;
  if (wall) {
    const curve = arcFromChord(wall.a, wall.b, wall.arcAngle ?? 0);
    return curve ? arcPoints(curve) : [wall.a, wall.b];
  }
  if (spline) return spline.points;
  if (arc) {
    const { origin, radius, ratio, angle, begAngle, endAngle } = arc;
    return ellipseArcPoints(origin, radius, ratio, angle, begAngle, arcEndAfter(begAngle, endAngle));
  }
  const [contour] = elementContours(element);
  if (contour && contour.pts.length > 0) return expandArcs(contour.pts, contour.arcs, contour.closed);
  const place = (text ?? label ?? hotspot)?.position;
  return place ? [place] : [];
}

/** Returns null if the plan contains no position for the element. */
export function elementBounds(element: PlanElement): Bounds2 | null {
  const outline = element.box ? [] : elementOutline(element);
  if (outline.length > 0) return extendBounds(EMPTY_BOUNDS, outline);
  const box = element.box ?? primitiveBounds(element.primitives);
  return box ? { minX: box.xMin, minY: box.yMin, maxX: box.xMax, maxY: box.yMax } : null;
}

export const centreOf = ({ minX, minY, maxX, maxY }: Bounds2): PlanPoint => ({
  x: (minX + maxX) / 2,
  y: (minY + maxY) / 2,
});

/**
 * Returns the centre of the bounds of all elements, or null if none has a position. `mapOf` returns where an
 * element's points have moved, if it has moved.
 */
export function centreOfElements(
  elements: readonly PlanElement[],
  mapOf?: (element: PlanElement) => ((point: PlanPoint) => PlanPoint) | undefined,
): PlanPoint | null {
  let all = EMPTY_BOUNDS;
  for (const element of elements) {
    const bounds = elementBounds(element);
    if (!bounds) continue;
    const { minX, minY, maxX, maxY } = bounds;
    const corners = [
      { x: minX, y: minY },
      { x: maxX, y: minY },
      { x: maxX, y: maxY },
      { x: minX, y: maxY },
    ];
    const map = mapOf?.(element);
    all = extendBounds(all, map ? corners.map(map) : corners);
  }
  return boundsIsEmpty(all) ? null : centreOf(all);
}

/** Returns the centre around which elements rotate together, or null if none of them has a position. */
export function selectionCentre(plan: PlanDocument, ids: readonly string[]): PlanPoint | null {
  const acting = new Set(dropOwnedIds(plan, ids));
  let all = EMPTY_BOUNDS;
  for (const element of plan.elements) {
    if (!acting.has(element.guid)) continue;
    const outline = elementOutline(element);
    const bounds = outline.length > 0 ? null : elementBounds(element);
    const corners = bounds && [
      { x: bounds.minX, y: bounds.minY },
      { x: bounds.maxX, y: bounds.maxY },
    ];
    all = extendBounds(all, corners ?? outline);
  }
  return boundsIsEmpty(all) ? null : centreOf(all);
}
