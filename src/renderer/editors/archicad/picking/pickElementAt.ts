import type { PlanElement, PlanPoint } from '../../../../shared/cad/plan';
import { growBounds } from '../../../../shared/geometry/bounds';
import { eachEdge, pointInRing, pointSegmentDistance, ringCentroid } from '../../../../shared/geometry/rings';
import { hitTestPlan, hitTreeOf } from '../../../plans/picking';
import type { PlanHit, PlanScene } from '../../../plans/planTypes';
import { nearPoint } from '../../../plans/tools/clicks';

const PICK_TOLERANCE_PX = 8;
const PICK_MARGIN_PX = 24;

/**
 * These elements lie below all others and would be selected by every click, so they are only selected at
 * their edges.
 */
const EDGE_PICK_TYPES: ReadonlySet<string> = new Set([
  'Slab',
  'Roof',
  'Mesh',
  'Shell',
  'Morph',
  'Zone',
  'Hatch',
]);

export type ElementOf = (guid: string) => PlanElement | undefined;

/**
 * Returns the element at a point with Quick Selection on: areas are selected anywhere. Exactly on their
 * outline, the search without Quick Selection finds them.
 */
export function quickPickAt(
  scene: PlanScene,
  point: PlanPoint,
  scale: number,
  elementOf: ElementOf,
): string | null {
  return hitTestPlan(scene, point, scale) ?? pickElementAt(scene, point, scale, elementOf);
}

/**
 * Returns the smallest element at a point, and the upper one of two equal ones. Areas are only found at their
 * edges.
 */
export function pickElementAt(
  scene: PlanScene,
  point: PlanPoint,
  scale: number,
  elementOf: ElementOf,
): string | null {
  const { x, y } = point;
  const near = growBounds({ minX: x, minY: y, maxX: x, maxY: y }, PICK_MARGIN_PX / scale);
  let best: PlanHit | null = null;
  for (const at of hitTreeOf(scene)
    .search(near)
    .sort((a, b) => b - a)) {
    const hit = scene.hits[at];
    if (!hit || (best && hit.area >= best.area)) continue;
    if (isHit(hit, point, scale, elementOf(hit.element))) best = hit;
  }
  return best?.element ?? null;
}

export function isHit(
  { rings, minScale = 0 }: PlanHit,
  point: PlanPoint,
  scale: number,
  element: PlanElement | undefined,
): boolean {
  // Texts that are too small to be drawn can't be selected.
  if (scale < minScale) return false;
  if (!element || !EDGE_PICK_TYPES.has(element.type)) {
    return rings.some((ring) => ring.length >= 3 && pointInRing(point, ring));
  }
  const { zone } = element;
  if (zone && nearPoint(stampOf(zone), point, scale, PICK_MARGIN_PX)) return true;
  let nearest = Number.POSITIVE_INFINITY;
  for (const ring of rings) {
    eachEdge(ring, (a, b) => {
      nearest = Math.min(nearest, pointSegmentDistance(point, a, b));
    });
  }
  return nearest * scale <= PICK_TOLERANCE_PX;
}

/** A stamp that was never placed has the origin as its position, and is drawn in the centre of the zone. */
function stampOf({ stamp, outline }: NonNullable<PlanElement['zone']>): PlanPoint {
  return stamp.x === 0 && stamp.y === 0 ? ringCentroid(outline) : stamp;
}
