import type { PlanElement, PlanPoint, PlanRing } from '../../../../../shared/cad/plan';
import { EMPTY_BOUNDS, extendBounds } from '../../../../../shared/geometry/bounds';
import { pointInPolygonWithHoles } from '../../../../../shared/geometry/rings';
import { fillElements } from '../../../../plans/draw/highlights';
import type { DrawingSurface } from '../../../../plans/draw/screen';
import type { PlanScene } from '../../../../plans/planTypes';

/** Functions shared by tools with which the user points at an element of the plan. */

interface Area {
  readonly outline: PlanRing;
  readonly holes?: readonly PlanRing[];
}

/** Returns the smallest element whose area contains a point. */
export function elementAround(
  elements: readonly PlanElement[],
  point: PlanPoint,
  areaOf: (element: PlanElement) => Area | null | undefined,
): PlanElement | null {
  let found: { readonly element: PlanElement; readonly size: number } | null = null;
  for (const element of elements) {
    const area = areaOf(element);
    if (!area || area.outline.length < 3) continue;
    if (!pointInPolygonWithHoles(point, area.outline, area.holes)) continue;
    const { minX, minY, maxX, maxY } = extendBounds(EMPTY_BOUNDS, area.outline);
    const size = (maxX - minX) * (maxY - minY);
    if (!found || size < found.size) found = { element, size };
  }
  return found?.element ?? null;
}

export function drawTarget(
  surface: DrawingSurface,
  scene: PlanScene | null,
  target: PlanElement | null | undefined,
): void {
  if (!scene || !target) return;
  const fill = surface.paper.dark ? 'rgba(110,152,255,0.24)' : 'rgba(47,107,255,0.14)';
  fillElements(surface, scene, new Set([target.guid]), fill, 'rgb(47,107,255)');
}
