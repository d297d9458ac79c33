import type { Vector3 } from 'three';

/**
 * Writes a vector into an array of coordinates. The library's own `toArray` also gets plain lists from its views, and
 * is three times as slow for large models from then on.
 */
export function writeVector({ x, y, z }: Vector3, into: Float32Array, at: number): void {
  into[at] = x;
  into[at + 1] = y;
  into[at + 2] = z;
}
