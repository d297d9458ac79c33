import type { PlanPoint } from '../../../shared/cad/plan';
import { pointDistance } from '../../../shared/geometry/rings';
import type { ScreenPoint } from '../planTypes';

const DOUBLE_CLICK_MS = 350;
const DOUBLE_CLICK_PX = 5;

/**
 * Returns a function that is called for every press and returns whether the press completes a double click. A
 * third press starts a new count.
 */
export function doubleClickDetector(): (at: ScreenPoint) => boolean {
  let last: (ScreenPoint & { readonly time: number }) | null = null;
  return (at) => {
    const time = Date.now();
    const isDouble =
      last !== null && time - last.time < DOUBLE_CLICK_MS && pointDistance(last, at) < DOUBLE_CLICK_PX;
    last = isDouble ? null : { ...at, time };
    return isDouble;
  };
}

/**
 * Whether a point is within `px` pixels of the first point of a polygon. A click there closes the polygon.
 */
export function nearPoint(first: PlanPoint | undefined, point: PlanPoint, scale: number, px = 8): boolean {
  return first !== undefined && pointDistance(first, point) * scale < px;
}
