const HALF_WIDTH = 72;
const HEIGHT = 30;
const GAP = 14;
const MARGIN = 8;
/** Height in pixels at the bottom of the window that is kept free for toasts. */
const MESSAGE_HEIGHT = 72;

/** Returns a position below the end of the selection, or above it near the bottom of the window. */
export function buttonPlace(
  { x, y }: { readonly x: number; readonly y: number },
  { innerWidth, innerHeight }: Pick<Window, 'innerWidth' | 'innerHeight'>,
): { readonly left: number; readonly top: number } {
  const left = Math.min(innerWidth - HALF_WIDTH, Math.max(HALF_WIDTH, x));
  const below = y + GAP;
  const lowest = innerHeight - MESSAGE_HEIGHT - HEIGHT;
  return { left, top: below <= lowest ? below : Math.max(MARGIN, Math.min(lowest, y - GAP - HEIGHT)) };
}
