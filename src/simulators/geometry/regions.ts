import {
  contains,
  cross,
  distance,
  leftOf,
  minus,
  type Point,
  plus,
  type Ring,
  signedArea,
  unit,
} from './points';

type Edge = readonly [a: Point, b: Point];

const TOUCHING = 0.002;

const edgesOf = (ring: Ring): readonly Edge[] =>
  ring.map((a, index) => [a, ring[(index + 1) % ring.length] ?? a] as const);

/**
 * Returns the area that walls enclose around a point, counter-clockwise, or an empty ring if there is a gap
 * between them. The rings are the outlines of the walls in plan, which may overlap.
 */
export function regionAround(walls: readonly Ring[], from: Point): Ring {
  const faces = facesOf(walls);
  const east = plus(from, { x: 1, y: 0 });
  const hits = faces
    .flatMap((face) => {
      const far = distanceAlong(from, east, face);
      return far === null || far <= 0 ? [] : [{ face, far }];
    })
    .sort((a, b) => a.far - b.far);
  const seen = new Set<Edge>();
  for (const { face } of hits) {
    if (seen.has(face)) continue;
    const loop = follow(faces, face);
    for (const edge of loop) seen.add(edge);
    const ring = withoutStraight(loop.map(([a]) => a));
    // The outline around a free-standing wall in the room runs clockwise.
    if (signedArea(ring) > 0 && contains(ring, from)) return ring;
  }
  return [];
}

/**
 * Returns the position at which the line from `a` through `b` meets an edge, as a multiple of the distance
 * between them. Returns null if they don't meet.
 */
function distanceAlong(a: Point, b: Point, [c, d]: Edge): number | null {
  const way = minus(b, a);
  const other = minus(d, c);
  const turn = cross(way, other);
  if (Math.abs(turn) < 1e-9) return null;
  const share = cross(minus(c, a), way) / turn;
  return share >= 0 && share < 1 ? cross(minus(c, a), other) / turn : null;
}

/** Returns the parts of the walls' edges that border on open space, which is on their left. */
function facesOf(walls: readonly Ring[]): readonly Edge[] {
  const edges = walls.flatMap(edgesOf).filter(([a, b]) => distance(a, b) > TOUCHING);
  const isFree = (at: Point) => !walls.some((wall) => contains(wall, at));
  return edges.flatMap((edge) =>
    partsOf(edge, edges).flatMap(([a, b]): readonly Edge[] => {
      const aside = leftOf(unit(minus(b, a)));
      const middle = plus(a, minus(b, a), 0.5);
      const left = isFree(plus(middle, aside, TOUCHING));
      const right = isFree(plus(middle, aside, -TOUCHING));
      if (left === right) return [];
      return [left ? [a, b] : [b, a]];
    }),
  );
}

/** Divides an edge wherever another edge crosses it or ends on it. */
function partsOf([a, b]: Edge, edges: readonly Edge[]): readonly Edge[] {
  const all = distance(a, b);
  const way = unit(minus(b, a));
  const cuts = edges.flatMap((other) => {
    const crossed = distanceAlong(a, b, other);
    const ends = other
      .map((end) => minus(end, a))
      .filter((end) => Math.abs(cross(way, end)) < TOUCHING)
      .map((end) => end.x * way.x + end.y * way.y);
    return crossed === null ? ends : [...ends, crossed * all];
  });
  const stops = [0, ...cuts.filter((cut) => cut > 0 && cut < all).sort((a, b) => a - b), all];
  return stops.slice(1).flatMap((to, index) => {
    const from = stops[index] ?? 0;
    return to - from > TOUCHING ? [[plus(a, way, from), plus(a, way, to)] as const] : [];
  });
}

/**
 * Follows the faces around a room, always taking the sharpest left turn, until it returns to the first one.
 * Returns an empty list if it doesn't.
 */
function follow(faces: readonly Edge[], first: Edge): readonly Edge[] {
  const loop = [first];
  for (let edge: Edge | undefined = first; edge && loop.length <= faces.length; ) {
    const [from, to]: Edge = edge;
    const back = minus(from, to);
    const turnOf = ([a, b]: Edge) => {
      const way = minus(b, a);
      const turn = Math.atan2(cross(back, way), back.x * way.x + back.y * way.y);
      return turn <= 0 ? turn + 2 * Math.PI : turn;
    };
    // Going clockwise from the direction it came from, the first face is the sharpest left turn.
    edge = faces.filter(([a]) => distance(a, to) < 3 * TOUCHING).sort((a, b) => turnOf(b) - turnOf(a))[0];
    if (edge === first) return loop;
    if (edge) loop.push(edge);
  }
  return [];
}

const withoutStraight = (ring: Ring): Ring =>
  ring.filter((at, index) => {
    const before = ring.at(index - 1) ?? at;
    const after = ring[(index + 1) % ring.length] ?? at;
    return Math.abs(cross(unit(minus(at, before)), unit(minus(after, at)))) > 1e-4;
  });
