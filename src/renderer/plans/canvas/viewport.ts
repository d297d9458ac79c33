import { type Bounds2, boundsIsEmpty } from '../../../shared/geometry/bounds';
import type { PlanView, ScreenPoint } from '../planTypes';

const MIN_SCALE = 0.05;
const MAX_SCALE = 5000;
/** Smallest extent in metres that is fitted, so that small plans keep some surroundings. */
const MIN_EXTENT = 0.5;

const clampScale = (scale: number) => Math.min(MAX_SCALE, Math.max(MIN_SCALE, scale));

export const FIRST_VIEW: PlanView = { scale: 20, ox: 0, oy: 0 };

/** Height in pixels that toolbars and notices may cover at the top and at the bottom. */
const BARS = 44;

/** Returns the view that shows the whole plan between the toolbars, or null for an empty plan. */
export function fittedView(bounds: Bounds2, width: number, height: number): PlanView | null {
  if (boundsIsEmpty(bounds) || width <= 0 || height <= 0) return null;
  const across = Math.max(MIN_EXTENT, bounds.maxX - bounds.minX);
  const up = Math.max(MIN_EXTENT, bounds.maxY - bounds.minY);
  const free = Math.max(height - 2 * BARS, height * 0.6);
  const scale = clampScale(Math.min(width / across, free / up) * 0.94);
  return {
    scale,
    ox: width / 2 - ((bounds.minX + bounds.maxX) / 2) * scale,
    oy: height / 2 + ((bounds.minY + bounds.maxY) / 2) * scale,
  };
}

/** Returns the view after zooming. The given screen point keeps its place in the plan. */
export function zoomedAbout(view: PlanView, { x, y }: ScreenPoint, factor: number): PlanView {
  const scale = clampScale(view.scale * factor);
  const change = scale / view.scale;
  return { scale, ox: x - (x - view.ox) * change, oy: y - (y - view.oy) * change };
}

/** Returns the view of an empty plan: some 30 metres around the origin. */
export const emptyView = (width: number, height: number): PlanView => ({
  scale: FIRST_VIEW.scale,
  ox: width / 2,
  oy: height / 2,
});

/** Zoom factor of one notch of a mouse wheel. */
const NOTCH = 1.2;
/** Value of one notch in the deprecated `wheelDelta` fields. In `deltaY`, a notch is three lines. */
const LEGACY_NOTCH = 120;
const NOTCH_LINES = 3;

export function notchFactor({ deltaY, deltaMode }: WheelTurn, legacyDelta: number): number {
  const notches = deltaMode === 0 ? legacyDelta / LEGACY_NOTCH : -deltaY / NOTCH_LINES;
  return NOTCH ** notches;
}

/** Returns the zoom factor of a two-finger gesture on a touchpad. */
export function wheelFactor(deltaY: number, sensitivity: number): number {
  const factor = Math.exp(-deltaY * 0.0025 * sensitivity);
  if (factor > 0 && Number.isFinite(factor)) return factor;
  return deltaY < 0 ? 1.1 : 1 / 1.1;
}

type WheelTurn = Pick<WheelEvent, 'deltaMode' | 'deltaX' | 'deltaY' | 'ctrlKey'>;

/**
 * Browsers report a pinch on a touchpad as wheel events with Control pressed, each of fewer pixels than a
 * notch.
 */
const MIN_NOTCH_PX = 50;

/**
 * Whether the event comes from a mouse wheel. A touchpad scrolls by any number of pixels, a wheel by whole
 * notches.
 */
export function isMouseWheel(event: WheelTurn, legacyDelta: number): boolean {
  if (event.deltaMode !== 0) return true;
  if (event.ctrlKey && Math.abs(event.deltaY) < MIN_NOTCH_PX) return false;
  return event.deltaX === 0 && legacyDelta !== 0 && legacyDelta % LEGACY_NOTCH === 0;
}

/**
 * Rounds the origin of a view to whole device pixels, so that cached images can be moved without blurring.
 */
export function onWholePixels({ scale, ox, oy }: PlanView, ratio: number): PlanView {
  return { scale, ox: Math.round(ox * ratio) / ratio, oy: Math.round(oy * ratio) / ratio };
}
