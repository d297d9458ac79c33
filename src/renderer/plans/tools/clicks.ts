import type { PlanPoint } from '../../../shared/cad/plan';
import { pointDistance } from '../../../shared/geometry/rings';
import type { ScreenPoint } from '../planTypes';

const DOUBLE_CLICK_MS = 350;
const DOUBLE_CLICK_PX = 5;

/** Answers of each press whether it is the second of a double click. A third in a row begins anew. */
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

/** Whether a point of the plan lies within so many pixels of the first one, by which polygons are closed. */
export function nearPoint(first: PlanPoint | undefined, point: PlanPoint, scale: number, px = 8): boolean {
  return first !== undefined && pointDistance(first, point) * scale < px;
}
