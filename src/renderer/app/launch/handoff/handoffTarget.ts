import type { Rect } from './filmGeometry';

const FALLBACK_SIDE = 40;

/** Where the start page has the logo's mark; above the middle of a window that shows something else. */
export function handoffTarget(): Rect {
  const mark = document.querySelector('[data-launch-mark=mark] svg')?.getBoundingClientRect();
  if (mark && mark.width > 0) return { x: mark.x, y: mark.y, w: mark.width, h: mark.height };
  return {
    x: (innerWidth - FALLBACK_SIDE) / 2,
    y: innerHeight / 2 - FALLBACK_SIDE - 36,
    w: FALLBACK_SIDE,
    h: FALLBACK_SIDE,
  };
}
