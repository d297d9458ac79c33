import type { Vector3 } from 'three';

/**
 * Writes a vector into an array of coordinates. The library's `toArray` is also called with plain arrays
 * elsewhere, which makes it three times slower for large models.
 */
export function writeVector({ x, y, z }: Vector3, into: Float32Array, at: number): void {
  into[at] = x;
  into[at + 1] = y;
  into[at + 2] = z;
}
