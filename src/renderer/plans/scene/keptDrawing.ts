import type { PlanElement } from '../../../shared/cad/plan';
import type { PlanStyleMaps } from '../planTypes';
import { ElementDrawing } from './ElementDrawing';

interface Kept {
  readonly circumstances: readonly unknown[];
  readonly drawing: ElementDrawing;
}

/**
 * Keyed by the fills of the document, because a patched document keeps its styles and most of its elements.
 */
const kept = new WeakMap<PlanStyleMaps['fills'], WeakMap<PlanElement, Kept>>();

/**
 * Returns the cached drawing of an element, or draws it if `circumstances` has changed. This keeps updates
 * after small changes fast. `circumstances` must contain everything that affects the drawing besides the
 * element and the styles.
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
