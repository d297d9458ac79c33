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

export const panned = ({ scale, ox, oy }: PlanView, x: number, y: number): PlanView => ({
  scale,
  ox: ox + x,
  oy: oy + y,
});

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

/**
 * Rounds the origin of a view to whole device pixels, so that cached images can be moved without blurring.
 */
export function onWholePixels({ scale, ox, oy }: PlanView, ratio: number): PlanView {
  return { scale, ox: Math.round(ox * ratio) / ratio, oy: Math.round(oy * ratio) / ratio };
}
