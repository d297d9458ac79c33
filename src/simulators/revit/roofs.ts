import { dot, leftOf, minus, type Point, type Ring, unit } from '../geometry/points';
import type { Corner } from '../geometry/solids';
import type { Shape } from './elements';

type RoofShape = Extract<Shape, { kind: 'roof' }>;

/**
 * Returns a function for each sloping edge, which gives the height at a point of the plane that rises from
 * this edge.
 */
function rises(outline: Ring, slopes: readonly number[]): readonly ((at: Point) => number)[] {
  return outline.flatMap((a, index) => {
    const slope = slopes[index] ?? 0;
    if (slope <= 0) return [];
    const inward = leftOf(unit(minus(outline[(index + 1) % outline.length] ?? a, a)));
    const steep = Math.tan((slope * Math.PI) / 180);
    return [(at: Point) => Math.max(0, dot(minus(at, a), inward)) * steep];
  });
}

/**
 * Returns the corners of a roof over a counter-clockwise outline. `slopes` contains the slope of each edge in
 * degrees, or 0.
 */
export function roofCorners(outline: Ring, slopes: readonly number[], eaves: number): readonly Corner[] {
  const heights = rises(outline, slopes);
  return outline.map((at) => ({
    ...at,
    z: eaves + (heights.length > 0 ? Math.min(...heights.map((rise) => rise(at))) : 0),
  }));
}

/**
 * Returns the planes of a roof. Each starts at a sloping edge, and ends where the plane of another edge is
 * lower.
 */
export function roofPlanes({ corners, slopes = [] }: RoofShape): readonly (readonly Corner[])[] {
  const heights = rises(corners, slopes);
  if (heights.length < 2) return [corners];
  const eaves = Math.min(...corners.map(({ z }) => z));
  return heights.flatMap((own) => {
    const lowest = heights.reduce<Ring>(
      (ring, other) => (other === own ? ring : cutOff(ring, (at) => own(at) - other(at))),
      corners,
    );
    return lowest.length > 2 ? [lowest.map(({ x, y }) => ({ x, y, z: eaves + own({ x, y }) }))] : [];
  });
}

/** Returns the part of an area in which `excess` isn't positive. */
function cutOff(ring: Ring, excess: (at: Point) => number): Ring {
  return ring.flatMap((a, index) => {
    const b = ring[(index + 1) % ring.length] ?? a;
    const excessA = excess(a);
    const excessB = excess(b);
    const kept = excessA <= 1e-9 ? [a] : [];
    if (excessA > 1e-9 === excessB > 1e-9) return kept;
    const share = excessA / (excessA - excessB);
    return [...kept, { x: a.x + (b.x - a.x) * share, y: a.y + (b.y - a.y) * share }];
  });
}
