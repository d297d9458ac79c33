import type { PlanElement } from '../../../../shared/cad/plan';
import type { RevitElementDetails } from '../../../../shared/cad/revit/operations';
import { EMPTY_BOUNDS, extendBounds } from '../../../../shared/geometry/bounds';
import { roundTo } from '../../../../shared/geometry/roundTo';
import type { RevitDocState } from '../editorTypes';
import { activeRevitView, revitElementsById } from '../store/readers';

/** Returns the centre of elements, at the height of the last one. Null if none of them has known extents. */
export function centreOf(
  state: Pick<RevitDocState, 'plan' | 'details' | 'openViews' | 'activeViewId'>,
  ids: readonly string[],
): readonly [x: number, y: number, z: number] | null {
  const elements = revitElementsById(state.plan, activeRevitView(state)?.story ?? null);
  const corners = ids.flatMap((id) => cornersOf(state.details.get(id)?.record, elements.get(id)));
  const height = corners.at(-1)?.z;
  if (height === undefined) return null;
  const { minX, maxX, minY, maxY } = extendBounds(EMPTY_BOUNDS, corners);
  return [roundTo((minX + maxX) / 2, 4), roundTo((minY + maxY) / 2, 4), roundTo(height, 4)];
}

/** Returns two opposite corners of the lower side of an element's box. */
function cornersOf(details: RevitElementDetails | null | undefined, element: PlanElement | undefined) {
  if (details?.bbox) {
    const { min, max } = details.bbox;
    return [min, max].map(([x, y]) => ({ x, y, z: min[2] }));
  }
  if (!element?.box) return [];
  const { xMin, yMin, xMax, yMax, zMin: z } = element.box;
  return [
    { x: xMin, y: yMin, z },
    { x: xMax, y: yMax, z },
  ];
}
