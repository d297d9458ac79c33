/** What a box takes that is drawn to select: what lies inside it, or all that it touches. */
export type BoxTake = 'inside' | 'touching';

/** How its outline tells which of the two, in pixels. */
export const MARQUEE_DASH = { touch: [2, 3], inside: [9, 3, 2, 3] } as const;

/** Drawn to the right, it takes only what lies inside; `x0` is where it began. */
export function boxSelectMode({ x0, x1 }: { readonly x0: number; readonly x1: number }): BoxTake {
  return x1 >= x0 ? 'inside' : 'touching';
}
