import type { PlanElement } from '../../../shared/cad/plan';
import type { PlanStyleMaps } from '../planTypes';
import { ElementDrawing } from './ElementDrawing';

interface CachedDrawing {
  readonly dependencies: readonly unknown[];
  readonly drawing: ElementDrawing;
}

/**
 * Keyed by the fills of the document, because a patched document keeps its styles and most of its elements.
 */
const cache = new WeakMap<PlanStyleMaps['fills'], WeakMap<PlanElement, CachedDrawing>>();

/**
 * Returns the cached drawing of an element, or draws it if `dependencies` have changed. This keeps updates
 * after small changes fast. `dependencies` must contain everything that affects the drawing besides the
 * element and the styles.
 */
export function cachedDrawing(
  element: PlanElement,
  maps: PlanStyleMaps,
  dependencies: readonly unknown[],
  draw: (into: ElementDrawing) => void,
): ElementDrawing {
  const drawings = cache.get(maps.fills) ?? new WeakMap<PlanElement, CachedDrawing>();
  cache.set(maps.fills, drawings);
  const last = drawings.get(element);
  if (last?.dependencies.every((one, at) => one === dependencies[at])) return last.drawing;
  const drawing = new ElementDrawing(element);
  draw(drawing);
  drawings.set(element, { dependencies, drawing });
  return drawing;
}
