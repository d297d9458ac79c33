import { deflateSync } from 'node:zlib';
import type { ColourRows } from './colours';

/**
 * What each filter of the PNG standard expects a byte to be, by the number that the standard gives it. The
 * file holds only how far the byte is off, which compresses better the better the guess.
 */
const GUESSES: readonly ((left: number, above: number, corner: number) => number)[] = [
  () => 0,
  (left) => left,
  (_left, above) => above,
  (left, above) => (left + above) >> 1,
  nearestToGradient,
];

const SAMPLED_EVERY = 16;

function nearestToGradient(left: number, above: number, corner: number): number {
  const gradient = left + above - corner;
  const toLeft = Math.abs(gradient - left);
  const toAbove = Math.abs(gradient - above);
  const toCorner = Math.abs(gradient - corner);
  if (toLeft <= toAbove && toLeft <= toCorner) return left;
  return toAbove <= toCorner ? above : corner;
}

/**
 * One filter for the whole image, found on a sample of its rows. Flat surfaces, as most programs have, often
 * compress best without any.
 */
export function chooseFilter(rows: ColourRows): number {
  const sample = (filter: number) => filterRows(rows, filter, SAMPLED_EVERY);
  const packedSize = (filter: number) => deflateSync(sample(filter)).length;
  let best = 0;
  let leastError = Number.POSITIVE_INFINITY;
  for (let filter = 1; filter < GUESSES.length; filter += 1) {
    const error = errorOf(sample(filter), rows.bytesPerRow);
    if (error < leastError) {
      best = filter;
      leastError = error;
    }
  }
  return packedSize(0) <= packedSize(best) ? 0 : best;
}

function errorOf(filtered: Uint8Array, bytesPerRow: number): number {
  let sum = 0;
  for (let row = 0; row < filtered.length; row += bytesPerRow + 1) {
    for (let at = row + 1; at <= row + bytesPerRow; at += 1) {
      const error = filtered[at] ?? 0;
      sum += error < 128 ? error : 256 - error;
    }
  }
  return sum;
}

/** The rows as they go into the file, each behind the number of its filter. */
export function filterRows(
  { bytes, bytesPerPixel, bytesPerRow }: ColourRows,
  filter: number,
  every = 1,
): Uint8Array {
  const guess = GUESSES[filter] ?? nearestToGradient;
  const step = bytesPerRow * every;
  const filtered = new Uint8Array(Math.ceil(bytes.length / step) * (bytesPerRow + 1));
  let next = 0;
  for (let row = 0; row < bytes.length; row += step) {
    filtered[next++] = filter;
    for (let x = 0; x < bytesPerRow; x += 1) {
      const at = row + x;
      const isFirst = x < bytesPerPixel;
      const left = isFirst ? 0 : (bytes[at - bytesPerPixel] ?? 0);
      const above = row === 0 ? 0 : (bytes[at - bytesPerRow] ?? 0);
      const corner = isFirst || row === 0 ? 0 : (bytes[at - bytesPerRow - bytesPerPixel] ?? 0);
      filtered[next++] = (bytes[at] ?? 0) - guess(left, above, corner);
    }
  }
  return filtered;
}
