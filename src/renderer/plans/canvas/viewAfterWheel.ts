import type { PlanView, ScreenPoint } from '../planTypes';
import type { PlanCanvasProps } from './planCanvasTypes';
import { panned, zoomedAbout } from './viewport';

interface WheelTurn extends Pick<WheelEvent, 'deltaMode' | 'deltaX' | 'deltaY' | 'ctrlKey'> {
  /** Deprecated, but the only field that counts whole notches of a mouse wheel. */
  readonly wheelDeltaY?: number;
}

/** Zoom factor of one notch of a mouse wheel. */
const NOTCH = 1.2;
/** Value of one notch in `wheelDeltaY`. In `deltaY`, a notch is three lines. */
const LEGACY_NOTCH = 120;
const NOTCH_LINES = 3;

function notchFactor({ deltaY, deltaMode, wheelDeltaY = 0 }: WheelTurn): number {
  const notches = deltaMode === 0 ? wheelDeltaY / LEGACY_NOTCH : -deltaY / NOTCH_LINES;
  return NOTCH ** notches;
}

/** Returns the zoom factor of a two-finger gesture on a touchpad. */
function touchpadFactor(deltaY: number, sensitivity: number): number {
  const factor = Math.exp(-deltaY * 0.0025 * sensitivity);
  if (factor > 0 && Number.isFinite(factor)) return factor;
  return deltaY < 0 ? 1.1 : 1 / 1.1;
}

/**
 * Browsers report a pinch on a touchpad as wheel events with Control pressed, each of fewer pixels than a
 * notch.
 */
const MIN_NOTCH_PX = 50;

/**
 * Whether the event comes from a mouse wheel. A touchpad scrolls by any number of pixels, a wheel by whole
 * notches.
 */
function isMouseWheel({ deltaMode, deltaX, deltaY, ctrlKey, wheelDeltaY = 0 }: WheelTurn): boolean {
  if (deltaMode !== 0) return true;
  if (ctrlKey && Math.abs(deltaY) < MIN_NOTCH_PX) return false;
  return deltaX === 0 && wheelDeltaY !== 0 && wheelDeltaY % LEGACY_NOTCH === 0;
}

/** Returns the view after a mouse wheel or two fingers on a touchpad have zoomed or panned it. */
export function viewAfterWheel(
  view: PlanView,
  turn: WheelTurn,
  pointer: ScreenPoint,
  { scrolls = false, zoomSensitivity = 1 }: Pick<PlanCanvasProps, 'scrolls' | 'zoomSensitivity'>,
): PlanView {
  if (isMouseWheel(turn)) return zoomedAbout(view, pointer, notchFactor(turn));
  if (scrolls && !turn.ctrlKey) return panned(view, -turn.deltaX, -turn.deltaY);
  return zoomedAbout(view, pointer, touchpadFactor(turn.deltaY, zoomSensitivity));
}
