import type { PlanElement, PlanPoint } from '../../../../shared/cad/plan';
import { growBounds } from '../../../../shared/geometry/bounds';
import { eachEdge, pointInRing, pointSegmentDistance, ringCentroid } from '../../../../shared/geometry/rings';
import { hitTestPlan, hitTreeOf } from '../../../plans/picking';
import type { PlanHit, PlanScene } from '../../../plans/planTypes';
import { nearPoint } from '../../../plans/tools/clicks';

const PICK_TOLERANCE_PX = 8;
const PICK_MARGIN_PX = 24;

/** They lie under everything else, and would be picked by every click. */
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

/** With Quick Selection: areas are taken anywhere, and so on their very edge, where they are under no point. */
export function quickPickAt(
  scene: PlanScene,
  point: PlanPoint,
  scale: number,
  elementOf: ElementOf,
): string | null {
  return hitTestPlan(scene, point) ?? pickElementAt(scene, point, scale, elementOf);
}

/** The smallest element under a point, of equal ones the upper; areas are taken by their edges. */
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
  { rings }: PlanHit,
  point: PlanPoint,
  scale: number,
  element: PlanElement | undefined,
): boolean {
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

/** One that was never placed stands at the origin, and is drawn in the middle of the zone. */
function stampOf({ stamp, outline }: NonNullable<PlanElement['zone']>): PlanPoint {
  return stamp.x === 0 && stamp.y === 0 ? ringCentroid(outline) : stamp;
}
