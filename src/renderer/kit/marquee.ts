/** Which elements a selection box selects: those inside it, or all that it touches. */
export type BoxTake = 'inside' | 'touching';

/** Dash patterns in pixels for the outline of a selection box. */
export const MARQUEE_DASH = { touch: [2, 3], inside: [9, 3, 2, 3] } as const;

/** Returns `inside` for a box that is drawn to the right. `x0` is where the box began. */
export function boxSelectMode({ x0, x1 }: { readonly x0: number; readonly x1: number }): BoxTake {
  return x1 >= x0 ? 'inside' : 'touching';
}
