import type { BufferGeometry } from 'three';

/**
 * Makes a geometry draw only some ranges of its full index, each given by start and length. Without a full
 * index, vertices are drawn in their own order. Neither vertices nor index are reallocated. Returns false if
 * nothing is left to draw.
 */
export function showRanges(
  geometry: BufferGeometry,
  ranges: readonly (readonly [start: number, count: number])[],
  fullIndex?: Uint32Array,
): boolean {
  const { index } = geometry;
  if (!index) return false;
  let end = 0;
  for (const [start, count] of ranges) {
    if (fullIndex) index.array.set(fullIndex.subarray(start, start + count), end);
    else for (let at = 0; at < count; at += 1) index.array[end + at] = start + at;
    end += count;
  }
  index.clearUpdateRanges();
  index.addUpdateRange(0, end);
  index.needsUpdate = true;
  geometry.setDrawRange(0, end);
  return end > 0;
}
