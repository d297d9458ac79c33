import type { PlanElement } from '../../../shared/cad/plan';
import type { PlanStyleMaps } from '../planTypes';
import { ElementDrawing } from './ElementDrawing';

interface Kept {
  readonly circumstances: readonly unknown[];
  readonly drawing: ElementDrawing;
}

/** By the document's styles: a patched document keeps its styles and most of its elements. */
const kept = new WeakMap<PlanStyleMaps['fills'], WeakMap<PlanElement, Kept>>();

/**
 * Draws an element, unless it was drawn under the same circumstances before: so a scene after a small change costs
 * little. The circumstances are all that the drawing depends on beside the element and the styles.
 */
export function keptDrawing(
  element: PlanElement,
  maps: PlanStyleMaps,
  circumstances: readonly unknown[],
  draw: (into: ElementDrawing) => void,
): ElementDrawing {
  const drawings = kept.get(maps.fills) ?? new WeakMap<PlanElement, Kept>();
  kept.set(maps.fills, drawings);
  const last = drawings.get(element);
  if (last?.circumstances.every((one, at) => one === circumstances[at])) return last.drawing;
  const drawing = new ElementDrawing(element);
  draw(drawing);
  drawings.set(element, { circumstances, drawing });
  return drawing;
}
