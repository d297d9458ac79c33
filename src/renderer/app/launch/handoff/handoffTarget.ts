import type { Rect } from './filmGeometry';

const FALLBACK_SIDE = 40;

/**
 * Returns the position of the logo's mark on the start page. In other views, returns a position above the
 * centre of the window.
 */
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
