import { type Bounds2, boundsIsEmpty } from '../../../shared/geometry/bounds';
import type { PlanView, ScreenPoint } from '../planTypes';

const LEAST_SCALE = 0.05;
const LARGEST_SCALE = 5000;
/** In metres: what is smaller still gets its surroundings. */
const LEAST_EXTENT = 0.5;

const clampScale = (scale: number) => Math.min(LARGEST_SCALE, Math.max(LEAST_SCALE, scale));

export const FIRST_VIEW: PlanView = { scale: 20, ox: 0, oy: 0 };

/** Height in pixels that bars and notes may cover, above and below. */
const BARS = 44;

/** Returns the view that shows the whole plan between the bars; null for a plan without anything to show. */
export function fittedView(bounds: Bounds2, width: number, height: number): PlanView | null {
  if (boundsIsEmpty(bounds) || width <= 0 || height <= 0) return null;
  const across = Math.max(LEAST_EXTENT, bounds.maxX - bounds.minX);
  const up = Math.max(LEAST_EXTENT, bounds.maxY - bounds.minY);
  const free = Math.max(height - 2 * BARS, height * 0.6);
  const scale = clampScale(Math.min(width / across, free / up) * 0.94);
  return {
    scale,
    ox: width / 2 - ((bounds.minX + bounds.maxX) / 2) * scale,
    oy: height / 2 + ((bounds.minY + bounds.maxY) / 2) * scale,
  };
}

/** What lies under the point stays there. */
export function zoomedAbout(view: PlanView, { x, y }: ScreenPoint, factor: number): PlanView {
  const scale = clampScale(view.scale * factor);
  const change = scale / view.scale;
  return { scale, ox: x - (x - view.ox) * change, oy: y - (y - view.oy) * change };
}

/** A plan without anything in it: some 30 metres around the place where its coordinates begin. */
export const emptyView = (width: number, height: number): PlanView => ({
  scale: FIRST_VIEW.scale,
  ox: width / 2,
  oy: height / 2,
});

/** By how much a notch of a mouse wheel enlarges. */
const NOTCH = 1.2;
/** A notch counts so much in the browser's old field, and scrolls by three lines. */
const LEGACY_NOTCH = 120;
const NOTCH_LINES = 3;

export function notchFactor({ deltaY, deltaMode }: WheelTurn, legacyDelta: number): number {
  const notches = deltaMode === 0 ? legacyDelta / LEGACY_NOTCH : -deltaY / NOTCH_LINES;
  return NOTCH ** notches;
}

/** How much two fingers on a trackpad enlarge. */
export function wheelFactor(deltaY: number, sensitivity: number): number {
  const factor = Math.exp(-deltaY * 0.0025 * sensitivity);
  if (factor > 0 && Number.isFinite(factor)) return factor;
  return deltaY < 0 ? 1.1 : 1 / 1.1;
}

type WheelTurn = Pick<WheelEvent, 'deltaMode' | 'deltaX' | 'deltaY' | 'ctrlKey'>;

/** Fingers that spread on a trackpad come as turns with Control held, each by fewer pixels than a notch. */
const LEAST_NOTCH_PX = 50;

/** Told from two fingers on a trackpad, whose scrolling comes in any amount of pixels. */
export function isMouseWheel(event: WheelTurn, legacyDelta: number): boolean {
  if (event.deltaMode !== 0) return true;
  if (event.ctrlKey && Math.abs(event.deltaY) < LEAST_NOTCH_PX) return false;
  return event.deltaX === 0 && legacyDelta !== 0 && legacyDelta % LEGACY_NOTCH === 0;
}

/** Moves the plan to the next whole device pixel, where a picture of it can be moved without being blurred. */
export function onWholePixels({ scale, ox, oy }: PlanView, ratio: number): PlanView {
  return { scale, ox: Math.round(ox * ratio) / ratio, oy: Math.round(oy * ratio) / ratio };
}
