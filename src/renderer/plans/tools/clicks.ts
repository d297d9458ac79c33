import type { PlanPoint } from '../../../shared/cad/plan';
import { pointDistance } from '../../../shared/geometry/rings';
import type { PlanPointer, ScreenPoint } from '../planTypes';

const DOUBLE_CLICK_MS = 350;
const DOUBLE_CLICK_PX = 5;

/** Distance in pixels that the pointer may always move during a click. */
const CLICK_PX = 4;
/** Distance in pixels and time in ms within which a click with an unsteady hand may slip. */
const SLIP_PX = 10;
const SLIP_MS = 150;

/** Whether the pointer slipped during a click. Slow drags are intended, however short they are. */
export const isSlip = (from: ScreenPoint, to: ScreenPoint, ms: number): boolean =>
  pointDistance(from, to) < SLIP_PX && ms < SLIP_MS;

/** Position and time of a press or release. */
export type PointerMoment = Pick<PlanPointer, 'screen' | 'time'>;

export interface DragDetector {
  press(at: PointerMoment): void;
  /** Returns whether the pointer was dragged since the press, and not only clicked. */
  release(at: PointerMoment): boolean;
}

/** Creates a detector for tools that take two points from two clicks or from one drag. */
export function dragDetector(): DragDetector {
  let start: PointerMoment | null = null;
  return {
    press(at) {
      start = at;
    },
    release({ screen, time }) {
      const from = start;
      start = null;
      if (!from || pointDistance(from.screen, screen) <= CLICK_PX) return false;
      return !isSlip(from.screen, screen, time - from.time);
    },
  };
}

/** Whether a press follows another one so closely that the two are a double click. */
export const isDoubleClick = (first: PointerMoment, second: PointerMoment): boolean =>
  second.time - first.time < DOUBLE_CLICK_MS && pointDistance(first.screen, second.screen) < DOUBLE_CLICK_PX;

/**
 * Returns a function that is called for every press and returns whether the press completes a double click. A
 * third press starts a new count.
 */
export function doubleClickDetector(): (press: PointerMoment) => boolean {
  let last: PointerMoment | null = null;
  return (press) => {
    const isDouble = last !== null && isDoubleClick(last, press);
    last = isDouble ? null : press;
    return isDouble;
  };
}

/**
 * Whether a point is within `px` pixels of the first point of a polygon. A click there closes the polygon.
 */
export function nearPoint(first: PlanPoint | undefined, point: PlanPoint, scale: number, px = 8): boolean {
  return first !== undefined && pointDistance(first, point) * scale < px;
}

/** Distance in metres within which a typed length ends on the first point of a shape. */
const TYPED_REACH = 0.001;

/**
 * Whether a point closes the shape that began at `first`. A typed length is exact: it closes the shape only if
 * it ends on the first point, however close the two are on the screen.
 */
export function closesAt(
  first: PlanPoint | undefined,
  point: PlanPoint,
  scale: number,
  isTyped: boolean,
): boolean {
  return isTyped
    ? first !== undefined && pointDistance(first, point) <= TYPED_REACH
    : nearPoint(first, point, scale);
}
