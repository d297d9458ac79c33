import type { OutlineArc, PlanPoint, PlanRing } from '../../../../shared/cad/plan';
import { type Arc, arcEndTangent, arcFromChord, normalizedAngle } from '../../../../shared/geometry/arcs';
import { type Curve, meetings } from '../../../../shared/geometry/curves';
import { pointDistance, signedArea } from '../../../../shared/geometry/rings';
import { outwardIsRight, segmentArcAngle } from './contours';
import { dot, minus, unitVector } from './points';
import { contourRing, isSoundRing } from './ringChecks';

/** Length in metres at which an edge has shrunk to nothing. */
const NOTHING = 1e-6;

interface OffsetContour {
  readonly pts: PlanRing;
  readonly arcs: readonly OutlineArc[];
}

/**
 * Moves all edges of a contour outwards, or inwards for a negative distance. Straight edges that shrink to
 * nothing on the way are left out. Returns null if no outline remains, if it would cross itself, or if an edge
 * of an outline with curves would vanish.
 */
export function offsetPolygon(
  points: PlanRing,
  arcs: readonly OutlineArc[],
  distance: number,
  contour: number,
): OffsetContour | null {
  const toRight = outwardIsRight(points, contour) ? distance : -distance;
  const isCurved = arcs.some(({ angle }) => angle !== 0);
  const pts = isCurved ? null : offsetStraightEdges(points, toRight);
  const moved = isCurved ? offsetCurvedEdges(points, arcs, toRight) : pts && { pts, arcs: [] };
  const ring = moved ? contourRing({ ...moved, closed: true }) : [];
  const before = contourRing({ pts: points, arcs, closed: true });
  // An outline that has been moved past its own middle runs in the other direction.
  const keepsDirection = signedArea(ring) > 0 === signedArea(before) > 0;
  return ring.length >= 3 && keepsDirection && isSoundRing(ring) ? moved : null;
}

/** A straight edge while it moves sideways. It ends where the next edge begins. */
interface MovingEdge {
  readonly from: PlanPoint;
  /** Unit vector along the edge. It stays the same while the edge moves. */
  readonly along: PlanPoint;
}

/** Returns null if nothing remains or if the outline falls apart. */
function offsetStraightEdges(points: PlanRing, toRight: number): PlanRing | null {
  const edges = points.flatMap((from, at) => {
    const along = unitVector(minus(points[(at + 1) % points.length] ?? from, from));
    return along ? [{ from, along }] : [];
  });
  const [ring, ...more] = movedToRight(withoutVanished(edges), toRight);
  return ring && more.length === 0 ? ring : null;
}

/**
 * Moves the edges of a ring to their right, in steps that end whenever an edge has shrunk to nothing or a corner
 * has reached another edge. Returns the rings that remain.
 */
function movedToRight(edges: readonly MovingEdge[], distance: number): readonly PlanRing[] {
  if (edges.length < 3) return [];
  const side = Math.sign(distance);
  const movements = edges.map(({ along }, at) => {
    const { x, y } = mitre(edges.at(at - 1)?.along ?? along, along);
    return { x: x * side, y: y * side };
  });
  const corners = edges.map(({ from }) => from);
  const vanishing = edges.map((edge, at) => {
    const growth = lengthOf(movements, edge, at);
    return growth < 0 ? -lengthOf(corners, edge, at) / growth : Number.POSITIVE_INFINITY;
  });
  const untilVanished = Math.min(...vanishing);
  const split = firstSplit(edges, movements, side);
  const isSplit = split !== null && split.after < untilVanished - NOTHING;
  const step = Math.min(Math.abs(distance), isSplit ? split.after : untilVanished);
  const moved = edges.map(({ from, along }, at) => ({
    from: plus(from, movements[at] ?? from, step),
    along,
  }));
  const rest = distance - side * step;
  if (step >= Math.abs(distance)) {
    const ring = withoutVanished(moved).map(({ from }) => from);
    return ring.length >= 3 ? [ring] : [];
  }
  if (isSplit) {
    return halvesAt(moved, split).flatMap((half) => movedToRight(withoutVanished(half), rest));
  }
  const remaining = withoutVanished(moved);
  return remaining.length < edges.length ? movedToRight(remaining, rest) : [];
}

/** Returns the length of an edge, or its growth if the points are the movements of the corners. */
const lengthOf = (corners: PlanRing, { along }: MovingEdge, at: number): number =>
  dot(minus(corners[(at + 1) % corners.length] ?? along, corners[at] ?? along), along);

const plus = (point: PlanPoint, way: PlanPoint, distance: number): PlanPoint => ({
  x: point.x + way.x * distance,
  y: point.y + way.y * distance,
});

interface Split {
  /** Distance that the edges move until the corner reaches the edge. */
  readonly after: number;
  readonly corner: number;
  readonly edge: number;
}

/** Returns the first corner that reaches an edge on the other side of the ring, or null if none does. */
function firstSplit(edges: readonly MovingEdge[], movements: PlanRing, side: number): Split | null {
  let first: Split | null = null;
  for (const [corner, { from, along }] of edges.entries()) {
    const before = edges.at(corner - 1)?.along ?? along;
    const movement = movements[corner] ?? along;
    // Only a corner that points in the direction of the movement can reach an edge.
    if ((before.x * along.y - before.y * along.x) * side <= 0) continue;
    for (const [index, edge] of edges.entries()) {
      if (index === corner || (index + 1) % edges.length === corner) continue;
      const ahead = { x: edge.along.y * side, y: -edge.along.x * side };
      const speed = 1 - dot(movement, ahead);
      const after = dot(minus(from, edge.from), ahead) / speed;
      if (speed <= 0 || after < 0 || after >= (first?.after ?? Number.POSITIVE_INFINITY)) continue;
      const at = plus(from, movement, after);
      const [start = at, end = at] = [index, (index + 1) % edges.length].map((end) =>
        plus(edges[end]?.from ?? at, movements[end] ?? at, after),
      );
      const isOn = dot(minus(at, start), edge.along) >= 0 && dot(minus(end, at), edge.along) >= 0;
      if (isOn) first = { after, corner, edge: index };
    }
  }
  return first;
}

/** Divides a ring where one of its corners lies on an edge. */
function halvesAt(edges: readonly MovingEdge[], { corner, edge }: Split): readonly (readonly MovingEdge[])[] {
  const from = edges[corner]?.from;
  const divided = edges[edge];
  if (!from || !divided) return [];
  const count = edges.length;
  const fromCorner = edges.map((_, at) => edges[(corner + at) % count] ?? divided);
  const length = (edge - corner + count) % count;
  return [fromCorner.slice(0, length + 1), [{ ...divided, from }, ...fromCorner.slice(length + 1)]];
}

/** Returns the movement of the corner between two edges that each move to their right by 1. */
function mitre(before: PlanPoint, after: PlanPoint): PlanPoint {
  const share = 1 / (1 + dot(before, after));
  return { x: (before.y + after.y) * share, y: -(before.x + after.x) * share };
}

const isOpposite = (a: PlanPoint, b: PlanPoint) => 1 + dot(a, b) < NOTHING;

/**
 * Removes edges without length. Then the neighbours of a removed edge may lie on each other, as the sides of a
 * bay do: only the part by which one is longer remains.
 */
function withoutVanished(all: readonly MovingEdge[]): readonly MovingEdge[] {
  const edges = [...all];
  for (let at = 0; at < edges.length && edges.length >= 3; ) {
    const before = edges.at(at - 1);
    const edge = edges[at];
    const next = edges[(at + 1) % edges.length];
    if (!before || !edge || !next) break;
    const length = dot(minus(next.from, edge.from), edge.along);
    const lengthBefore = dot(minus(edge.from, before.from), before.along);
    if (length <= NOTHING) {
      edges.splice(at, 1);
      // A new corner on a straight line isn't needed.
      if (dot(before.along, next.along) > 1 - NOTHING ** 2) edges.splice(edges.indexOf(next), 1);
    } else if (isOpposite(before.along, edge.along)) {
      if (lengthBefore > length) edges.splice(at, 1);
      else edges.splice(at, 1, { ...edge, from: before.from });
      if (lengthBefore <= length) edges.splice(edges.indexOf(before), 1);
    } else {
      at++;
      continue;
    }
    at = 0;
  }
  return edges;
}

interface OffsetEdge {
  /** Line or circle on which the edge lies after it has been offset. */
  readonly curve: Curve;
  readonly from: PlanPoint;
  readonly angle: number;
  /** Directions of the edge at its start and end. */
  readonly start: PlanPoint;
  readonly end: PlanPoint;
}

/** Cosine of the largest angle, 1°, at which two edges count as one smooth line. */
const SMOOTH = 0.99985;

function offsetCurvedEdges(
  points: PlanRing,
  arcs: readonly OutlineArc[],
  toRight: number,
): OffsetContour | null {
  const count = points.length;
  const edges = points.flatMap((from, at) => {
    const to = points[(at + 1) % count] ?? from;
    return offsetEdge(from, to, segmentArcAngle(arcs, at), toRight) ?? [];
  });
  if (edges.length < count) return null;
  const pts = edges.flatMap((edge, at) => newCorner(edges.at(at - 1) ?? edge, edge, toRight) ?? []);
  if (pts.length < count) return null;
  const moved: OutlineArc[] = [];
  for (const [at, { curve, angle, start }] of edges.entries()) {
    const from = pts[at];
    const to = pts[(at + 1) % count];
    if (!from || !to) return null;
    if (curve.line) {
      if (dot(minus(to, from), start) <= NOTHING) return null;
      continue;
    }
    const sweep = sweepBetween(from, to, curve.c, angle);
    // An arc that has vanished would continue around the whole circle.
    if (Math.abs(sweep - angle) >= Math.PI) return null;
    moved.push({ b: at, e: at + 1, angle: sweep });
  }
  return { pts, arcs: moved };
}

function offsetEdge(from: PlanPoint, to: PlanPoint, angle: number, toRight: number): OffsetEdge | null {
  const arc = arcFromChord(from, to, angle);
  if (arc) {
    // The centre of a counter-clockwise arc lies on its left side.
    const r = arc.r + toRight * Math.sign(arc.sweep);
    const curve = { line: false, c: arc.c, r } as const;
    return r > NOTHING ? { curve, from, angle, start: startTangent(arc), end: arcEndTangent(arc) } : null;
  }
  const d = unitVector(minus(to, from));
  if (!d) return null;
  const p = { x: from.x + d.y * toRight, y: from.y - d.x * toRight };
  return { curve: { line: true, p, d }, from, angle: 0, start: d, end: d };
}

const startTangent = (arc: Arc) => arcEndTangent({ ...arc, a0: arc.a0 - arc.sweep });

/** Returns the new corner between two edges, or null if they no longer meet. */
function newCorner(before: OffsetEdge, edge: OffsetEdge, toRight: number): PlanPoint | null {
  const { from } = edge;
  const { x, y } = mitre(before.end, edge.start);
  const moved = { x: from.x + x * toRight, y: from.y + y * toRight };
  // The curves of a smooth line only touch each other, or are the same. Their computed intersections would lie
  // anywhere.
  if (dot(before.end, edge.start) > SMOOTH) return moved;
  const [first, second] = meetings(before.curve, edge.curve);
  if (!first || !second) return first ?? null;
  return pointDistance(second, moved) < pointDistance(first, moved) ? second : first;
}

/** Returns the angle from one point to another around a centre, in the direction of the former sweep. */
function sweepBetween(from: PlanPoint, to: PlanPoint, centre: PlanPoint, former: number): number {
  const angleOf = ({ x, y }: PlanPoint) => Math.atan2(y - centre.y, x - centre.x);
  const angle = angleOf(to) - angleOf(from);
  return former > 0 ? normalizedAngle(angle) : -normalizedAngle(-angle);
}
