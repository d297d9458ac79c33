/** A closed ring as a flat list of coordinates: [x0, y0, x1, y1, …]. */
export type FlatRing = readonly number[];

export function flatRingArea(ring: FlatRing): number {
  let sum = 0;
  eachSide(ring, (x0, y0, x1, y1) => {
    sum += x0 * y1 - x1 * y0;
  });
  return Math.abs(sum) / 2;
}

/**
 * Returns the part of a ring that is inside the rectangle. The ring must be convex, or at least stay in one
 * piece.
 */
export function clipFlatRingToRect(
  ring: FlatRing,
  minX: number,
  minY: number,
  maxX: number,
  maxY: number,
): number[] {
  let clipped = [...ring];
  // Clips at one side of the rectangle after the other. `inside` is the distance from that side, positive
  // towards the interior.
  for (const inside of [
    (x: number) => x - minX,
    (x: number) => maxX - x,
    (_x: number, y: number) => y - minY,
    (_x: number, y: number) => maxY - y,
  ]) {
    const kept: number[] = [];
    eachSide(clipped, (x0, y0, x1, y1) => {
      const from = inside(x0, y0);
      const to = inside(x1, y1);
      if (from >= 0) kept.push(x0, y0);
      if (from >= 0 === to >= 0) return;
      const share = from / (from - to);
      kept.push(x0 + (x1 - x0) * share, y0 + (y1 - y0) * share);
    });
    clipped = kept;
  }
  return clipped;
}

function eachSide(ring: FlatRing, visit: (x0: number, y0: number, x1: number, y1: number) => void): void {
  for (let index = 0; index < ring.length; index += 2) {
    const next = (index + 2) % ring.length;
    visit(ring[index] ?? 0, ring[index + 1] ?? 0, ring[next] ?? 0, ring[next + 1] ?? 0);
  }
}
