import { clamp } from '../../../shared/clamp';
import type { ScreenBox } from '../planTypes';

/** Positions of pins and note fields, in CSS pixels of the view. */

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** Returns the centre of a pin's button: the upper right corner of its elements, kept within the view. */
export function pinPosition(
  box: ScreenBox,
  { width, height }: Size,
): { readonly x: number; readonly y: number } {
  return {
    x: clamp(box.x1 + 4, 16, Math.max(16, width - 16)),
    y: clamp(box.y0 - 4, 16, Math.max(16, height - 16)),
  };
}

/** Height that toolbars and notices cover at the top and bottom edges of the view. */
export interface CoveredEdges {
  readonly top: number;
  readonly bottom: number;
}

const NOTE_HEIGHT = 40;
const EDGE = 8;
const GAP = 14;

/**
 * Returns the position of the note field: below the elements, above them if there is no space below, or else
 * at the bottom of the view.
 */
export function notePosition(
  box: ScreenBox | null,
  { width, height }: Size,
  taken: CoveredEdges = { top: 0, bottom: 0 },
): { readonly left: number; readonly top: number; readonly width: number } {
  const noteWidth = Math.min(380, Math.max(160, width - 2 * EDGE));
  const highest = taken.top + EDGE;
  const lowest = Math.max(highest, height - taken.bottom - EDGE - NOTE_HEIGHT);
  if (!box) return { left: (width - noteWidth) / 2, top: lowest, width: noteWidth };
  const left = Math.max(EDGE, Math.min(box.x1 + 4 - noteWidth, width - noteWidth - EDGE));
  const below = box.y1 + GAP;
  const above = box.y0 - GAP - NOTE_HEIGHT;
  const isFreeBelow = below >= highest && below <= lowest;
  const top = isFreeBelow ? below : above >= highest && above <= lowest ? above : lowest;
  return { left, top, width: noteWidth };
}
