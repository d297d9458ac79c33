import type { PlanPoint } from '../cad/plan';

/** An axis-aligned rectangle. In an empty one, the minima are greater than the maxima. */
export interface Bounds2 {
  readonly minX: number;
  readonly minY: number;
  readonly maxX: number;
  readonly maxY: number;
}

export const EMPTY_BOUNDS: Bounds2 = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity };

/** Whether bounds contain no point. This is also true if a coordinate is NaN. */
export function boundsIsEmpty({ minX, minY, maxX, maxY }: Bounds2): boolean {
  return !(minX <= maxX && minY <= maxY);
}

export function extendBounds(bounds: Bounds2, points: readonly PlanPoint[]): Bounds2 {
  let { minX, minY, maxX, maxY } = bounds;
  for (const { x, y } of points) {
    minX = Math.min(minX, x);
    minY = Math.min(minY, y);
    maxX = Math.max(maxX, x);
    maxY = Math.max(maxY, y);
  }
  return { minX, minY, maxX, maxY };
}

export function growBounds({ minX, minY, maxX, maxY }: Bounds2, margin: number): Bounds2 {
  return { minX: minX - margin, minY: minY - margin, maxX: maxX + margin, maxY: maxY + margin };
}

/** Whether a point is inside the bounds or on their edge. */
export function boundsContain({ minX, minY, maxX, maxY }: Bounds2, { x, y }: PlanPoint): boolean {
  return x >= minX && x <= maxX && y >= minY && y <= maxY;
}

/** Returns the smallest bounds that contain both. */
export function joinBounds(a: Bounds2, b: Bounds2): Bounds2 {
  return {
    minX: Math.min(a.minX, b.minX),
    minY: Math.min(a.minY, b.minY),
    maxX: Math.max(a.maxX, b.maxX),
    maxY: Math.max(a.maxY, b.maxY),
  };
}
