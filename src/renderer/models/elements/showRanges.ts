import type { BufferGeometry } from 'three';

/**
 * Has a geometry draw nothing but some ranges of its full index, each a start and a length. Without a full
 * index the vertices themselves count on. No vertex moves, and the index keeps its place in memory. False when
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
