const HALF_WIDTH = 72;
const HEIGHT = 30;
const GAP = 14;
const MARGIN = 8;

/** Below the end of the selection, or above it near the bottom of the window. */
export function buttonPlace(
  { x, y }: { readonly x: number; readonly y: number },
  { innerWidth, innerHeight }: Pick<Window, 'innerWidth' | 'innerHeight'>,
): { readonly left: number; readonly top: number } {
  const left = Math.min(innerWidth - HALF_WIDTH, Math.max(HALF_WIDTH, x));
  const below = y + GAP;
  const fits = below + HEIGHT <= innerHeight - MARGIN;
  return { left, top: fits ? below : Math.max(MARGIN, y - GAP - HEIGHT) };
}
