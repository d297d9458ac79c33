import type { PlanPoint, PlanRing } from '../cad/plan';

// The last point of a ring is connected to the first. Some programs repeat the first point at the end, so all
// functions here must accept edges without length.

/** An outline with its holes, or several separate parts. */
export type Polygon = readonly PlanRing[];

/** Calls `visit` for each edge, from the one that starts at the first point to the one that returns to it. */
export function eachEdge(ring: PlanRing, visit: (from: PlanPoint, to: PlanPoint) => void): void {
  let from = ring[0];
  for (let index = 1; index <= ring.length; index++) {
    const to = ring[index % ring.length];
    if (from && to) visit(from, to);
    from = to;
  }
}

/** Returns the area of a ring: positive if the ring runs counter-clockwise, otherwise negative. */
export function signedArea(ring: PlanRing): number {
  const base = ring[0] ?? { x: 0, y: 0 };
  let sum = 0;
  eachEdge(ring, (a, b) => {
    sum += crossFrom(base, a, b);
  });
  return sum / 2;
}

/**
 * Returns the cross product of a and b relative to a nearby point. Far from the origin, products of the plain
 * coordinates would lose too many digits.
 */
function crossFrom(base: PlanPoint, a: PlanPoint, b: PlanPoint): number {
  return (a.x - base.x) * (b.y - base.y) - (b.x - base.x) * (a.y - base.y);
}

export function areaWithoutHoles(outer: PlanRing, holes: readonly PlanRing[]): number {
  const area = holes.reduce((rest, hole) => rest - Math.abs(signedArea(hole)), Math.abs(signedArea(outer)));
  return Math.max(0, area);
}

/** Returns the centroid of a ring, or the mean of its points if it has no area. */
export function ringCentroid(ring: PlanRing): PlanPoint {
  const base = ring[0] ?? { x: 0, y: 0 };
  let x = 0;
  let y = 0;
  let doubleArea = 0;
  eachEdge(ring, (a, b) => {
    const cross = crossFrom(base, a, b);
    x += (a.x + b.x - 2 * base.x) * cross;
    y += (a.y + b.y - 2 * base.y) * cross;
    doubleArea += cross;
  });
  if (Math.abs(doubleArea / 2) < 1e-9) {
    const mean = (of: (point: PlanPoint) => number) =>
      ring.reduce((sum, point) => sum + of(point), 0) / Math.max(1, ring.length);
    return { x: mean((point) => point.x), y: mean((point) => point.y) };
  }
  return { x: base.x + x / (3 * doubleArea), y: base.y + y / (3 * doubleArea) };
}

/** Whether a point is inside a ring, by the even-odd rule. */
export function pointInRing({ x, y }: PlanPoint, ring: PlanRing): boolean {
  let inside = false;
  let b = ring.at(-1);
  for (const a of ring) {
    if (b && a.y > y !== b.y > y && x < ((b.x - a.x) * (y - a.y)) / (b.y - a.y) + a.x) inside = !inside;
    b = a;
  }
  return inside;
}

export function pointInPolygonWithHoles(
  point: PlanPoint,
  outer: PlanRing,
  holes: readonly PlanRing[] = [],
): boolean {
  return pointInRing(point, outer) && !holes.some((hole) => pointInRing(point, hole));
}

export function pointDistance(a: PlanPoint, b: PlanPoint): number {
  // `Math.hypot` takes several times as long, and plans compute this for every edge.
  return Math.sqrt((b.x - a.x) ** 2 + (b.y - a.y) ** 2);
}

export function pointSegmentDistance(point: PlanPoint, a: PlanPoint, b: PlanPoint): number {
  const dx = b.x - a.x;
  const dy = b.y - a.y;
  const squared = dx * dx + dy * dy;
  const along = squared > 0 ? ((point.x - a.x) * dx + (point.y - a.y) * dy) / squared : 0;
  const share = Math.min(1, Math.max(0, along));
  return Math.hypot(point.x - a.x - dx * share, point.y - a.y - dy * share);
}

/** Returns the unit vector along the longest edge, or null if no edge has a length. */
export function longestEdgeDirection(polygon: Polygon): PlanPoint | null {
  let longest = 0;
  let direction: PlanPoint | null = null;
  for (const ring of polygon) {
    eachEdge(ring, (a, b) => {
      const length = pointDistance(a, b);
      if (length <= longest) return;
      longest = length;
      direction = { x: (b.x - a.x) / length, y: (b.y - a.y) / length };
    });
  }
  return direction;
}

/** Returns the range of the points along a direction, or +∞ to −∞ if there are no points. */
export function projectionInterval(
  points: readonly PlanPoint[],
  direction: PlanPoint,
): [from: number, to: number] {
  let from = Infinity;
  let to = -Infinity;
  for (const { x, y } of points) {
    const at = x * direction.x + y * direction.y;
    from = Math.min(from, at);
    to = Math.max(to, at);
  }
  return [from, to];
}

/** Returns the four corners of a rotated rectangle, counter-clockwise. */
export function orientedRectangle(
  centre: PlanPoint,
  width: number,
  height: number,
  angle: number,
): PlanPoint[] {
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  const corner = (x: number, y: number) => ({
    x: centre.x + x * cos - y * sin,
    y: centre.y + x * sin + y * cos,
  });
  const w = width / 2;
  const h = height / 2;
  return [corner(-w, -h), corner(w, -h), corner(w, h), corner(-w, h)];
}

export function circlePolygon(centre: PlanPoint, radius: number, count = 32): PlanPoint[] {
  return Array.from({ length: count }, (_, index) => {
    const angle = (index / count) * 2 * Math.PI;
    return { x: centre.x + radius * Math.cos(angle), y: centre.y + radius * Math.sin(angle) };
  });
}
