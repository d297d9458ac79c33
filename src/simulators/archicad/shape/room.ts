import { contains, cross, minus, type Point, plus, polar, type Ring } from '../../geometry/points';

/**
 * The room around a point: what can be seen of the walls from there. Null when the view gets out somewhere.
 * A room with a corner that hides another part of it is found only as far as one can see.
 */
export function roomAround(at: Point, walls: readonly Ring[]): Ring | null {
  if (walls.some((wall) => contains(wall, at))) return null;
  const edges = walls.flatMap((ring) =>
    ring.map((a, index) => [a, ring[(index + 1) % ring.length] ?? a] as const),
  );
  const angles = edges
    .flatMap(([a]) => {
      const { x, y } = minus(a, at);
      const angle = Math.atan2(y, x);
      return [angle - 1e-6, angle + 1e-6];
    })
    .sort((one, other) => one - other);
  const seen: Point[] = [];
  for (const angle of angles) {
    const way = polar({ x: 0, y: 0 }, 1, angle);
    const nearest = edges.reduce((best, [a, b]) => Math.min(best, hit(at, way, a, b)), Infinity);
    if (nearest === Infinity) return null;
    seen.push(plus(at, way, nearest));
  }
  return withoutStraight(seen);
}

/** How far a ray goes until it meets an edge. */
function hit(from: Point, way: Point, a: Point, b: Point): number {
  const edge = minus(b, a);
  const turn = cross(way, edge);
  if (Math.abs(turn) < 1e-12) return Infinity;
  const along = cross(minus(a, from), edge) / turn;
  const share = cross(minus(a, from), way) / turn;
  return along > 1e-9 && share >= -1e-9 && share <= 1 + 1e-9 ? along : Infinity;
}

/** Leaves out points that two rays found twice, and those in the middle of an edge. */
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
