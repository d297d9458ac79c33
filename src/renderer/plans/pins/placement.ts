import { clamp } from '../../../shared/clamp';
import type { ScreenBox } from '../planTypes';

/** Where controls stand that belong to something in a view, in the view's CSS pixels. */

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** The middle of a pin's button: the upper right corner of its elements, and never beyond the view's edge. */
export function pinPlace(
  box: ScreenBox,
  { width, height }: Size,
): { readonly x: number; readonly y: number } {
  return {
    x: clamp(box.x1 + 4, 16, Math.max(16, width - 16)),
    y: clamp(box.y0 - 4, 16, Math.max(16, height - 16)),
  };
}

/** How much of the view's upper and lower edge is taken by bars and notices that lie over it. */
export interface TakenEdges {
  readonly top: number;
  readonly bottom: number;
}

const NOTE_HEIGHT = 40;
const EDGE = 8;
const GAP = 14;

/** Below the elements, above them where there is no room, at the bottom of the view without any. */
export function notePlace(
  box: ScreenBox | null,
  { width, height }: Size,
  taken: TakenEdges = { top: 0, bottom: 0 },
): { readonly left: number; readonly top: number; readonly width: number } {
  const own = Math.min(380, Math.max(160, width - 2 * EDGE));
  const highest = taken.top + EDGE;
  const lowest = Math.max(highest, height - taken.bottom - EDGE - NOTE_HEIGHT);
  if (!box) return { left: (width - own) / 2, top: lowest, width: own };
  const left = Math.max(EDGE, Math.min(box.x1 + 4 - own, width - own - EDGE));
  const below = box.y1 + GAP;
  const above = box.y0 - GAP - NOTE_HEIGHT;
  const isFreeBelow = below >= highest && below <= lowest;
  const top = isFreeBelow ? below : above >= highest && above <= lowest ? above : lowest;
  return { left, top, width: own };
}
