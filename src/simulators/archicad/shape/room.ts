import { contains, cross, minus, type Point, plus, polar, type Ring } from '../../geometry/points';

/**
 * Returns the room around a point: the area between the walls that is visible from there. Returns null if
 * there is a gap between the walls. Parts of the room that are hidden behind a corner aren't included.
 */
export function roomAround(at: Point, walls: readonly Ring[]): Ring | null {
  if (walls.some((wall) => contains(wall, at))) return null;
  const edges = walls.flatMap((ring) =>
    ring.map((a, index) => [a, ring[(index + 1) % ring.length] ?? a] as const),
  );
  const corners = edges.flatMap(([a, b]) => {
    const way = minus(b, a);
    const crossings = edges.map(([from, to]) => hit(a, way, from, to)).filter((share) => share < 1);
    return [a, ...crossings.map((share) => plus(a, way, share))];
  });
  const angles = corners
    .flatMap((corner) => {
      const { x, y } = minus(corner, at);
      const angle = Math.atan2(y, x);
      return [angle - 1e-7, angle + 1e-7];
    })
    .sort((a, b) => a - b);
  const seen: Point[] = [];
  for (const angle of angles) {
    const way = polar({ x: 0, y: 0 }, 1, angle);
    const nearest = edges.reduce((best, [a, b]) => Math.min(best, hit(at, way, a, b)), Infinity);
    if (nearest === Infinity) return null;
    seen.push(plus(at, way, nearest));
  }
  return withoutStraight(seen);
}

/** Returns how many lengths of `way` a ray travels before it meets an edge. */
function hit(from: Point, way: Point, a: Point, b: Point): number {
  const edge = minus(b, a);
  const turn = cross(way, edge);
  if (Math.abs(turn) < 1e-12) return Infinity;
  const along = cross(minus(a, from), edge) / turn;
  const share = cross(minus(a, from), way) / turn;
  return along > 1e-9 && share >= -1e-9 && share <= 1 + 1e-9 ? along : Infinity;
}

/** Removes duplicate points, and points in the middle of a straight edge. */
function withoutStraight(ring: Ring): Ring {
  const distinct = ring.filter((at, index) => {
    const before = ring.at(index - 1) ?? at;
    return Math.hypot(at.x - before.x, at.y - before.y) > 1e-4;
  });
  return distinct.filter((at, index) => {
    const before = distinct.at(index - 1) ?? at;
    const after = distinct[(index + 1) % distinct.length] ?? at;
    return Math.abs(cross(minus(at, before), minus(after, at))) > 1e-5;
  });
}
