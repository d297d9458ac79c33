import type { PlanPoint } from '../cad/plan';

/** An upright rectangle. The empty one has its minima above its maxima. */
export interface Bounds2 {
  readonly minX: number;
  readonly minY: number;
  readonly maxX: number;
  readonly maxY: number;
}

export const EMPTY_BOUNDS: Bounds2 = { minX: Infinity, minY: Infinity, maxX: -Infinity, maxY: -Infinity };

/** Also true of bounds with a coordinate that is no number. */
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

/** Its sides belong to it. */
export function boundsContain({ minX, minY, maxX, maxY }: Bounds2, { x, y }: PlanPoint): boolean {
  return x >= minX && x <= maxX && y >= minY && y <= maxY;
}

/** The smallest that holds both. */
export function joinBounds(a: Bounds2, b: Bounds2): Bounds2 {
  return {
    minX: Math.min(a.minX, b.minX),
    minY: Math.min(a.minY, b.minY),
    maxX: Math.max(a.maxX, b.maxX),
    maxY: Math.max(a.maxY, b.maxY),
  };
}
