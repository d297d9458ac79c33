import { alongCourse, arcOf, besideCourse, type Course, courseLength, crossings } from './curves';
import { cross, distance, dot, leftOf, minus, type Point, plus, type Ring, signedArea, unit } from './points';

/** A straight cut between two points. */
export interface Cut {
  readonly a: Point;
  readonly b: Point;
}

/** Tolerance in metres: an end that is this close to a line counts as touching it. */
const TOUCHING = 0.002;

const isWithin = ({ a, b }: Cut, at: Point): boolean => {
  const along = dot(minus(at, a), unit(minus(b, a)));
  return along > -TOUCHING && along < distance(a, b) + TOUCHING;
};

/** Returns the distance along a course at which a point on it lies. */
function alongOf(course: Course, at: Point): number {
  if (Math.abs(course.angle) < 1e-9) return dot(minus(at, course.a), unit(minus(course.b, course.a)));
  const { center, radius, start } = arcOf(course);
  const turn = (Math.atan2(at.y - center.y, at.x - center.x) - start) * Math.sign(course.angle);
  const full = 2 * Math.PI;
  return ((((turn + 1e-9) % full) + full) % full) * radius;
}

/** Returns the distances along a course at which a cut crosses it, without crossings at its ends. */
export function cutsOf(course: Course, cut: Cut): readonly number[] {
  const line = { kind: 'line', at: cut.a, way: unit(minus(cut.b, cut.a)) } as const;
  const all = courseLength(course);
  return crossings(besideCourse(course, 0), line)
    .filter((at) => isWithin(cut, at))
    .map((at) => alongOf(course, at))
    .filter((along) => along > TOUCHING && along < all - TOUCHING)
    .sort((a, b) => a - b);
}

/** Returns the part of a course between two distances. */
export function partOf(course: Course, from: number, to: number): Course {
  const angle = (course.angle * (to - from)) / courseLength(course);
  return { a: alongCourse(course, from).at, b: alongCourse(course, to).at, angle };
}

/** Divides an area along the infinite line through a cut. Returns null if the whole area is on one side. */
export function halvesOf(ring: Ring, { a, b }: Cut): readonly [Ring, Ring] | null {
  const way = minus(b, a);
  const side = (sign: 1 | -1) =>
    ring.flatMap((from, index) => {
      const to = ring[(index + 1) % ring.length] ?? from;
      const start = cross(way, minus(from, a)) * sign;
      const stop = cross(way, minus(to, a)) * sign;
      const kept = start >= 0 ? [from] : [];
      if (start > 0 === stop > 0 || start === 0 || stop === 0) return kept;
      return [...kept, plus(from, minus(to, from), start / (start - stop))];
    });
  const left = side(1);
  const right = side(-1);
  const isArea = (half: Ring) => half.length > 2 && Math.abs(signedArea(half)) > 1e-6;
  return isArea(left) && isArea(right) ? [left, right] : null;
}

/**
 * Moves one edge of an outline outwards. The neighbouring edges are extended or shortened in their own
 * direction. Returns null if the outline would be turned inside out.
 */
export function withEdgeMoved(ring: Ring, edge: number, by: number): Ring | null {
  const at = (index: number): Point => ring[(index + ring.length) % ring.length] ?? { x: 0, y: 0 };
  const a = at(edge);
  const b = at(edge + 1);
  const way = unit(minus(b, a));
  const outward = plus({ x: 0, y: 0 }, leftOf(way), signedArea(ring) > 0 ? -by : by);
  const corner = (from: Point, before: Point): Point | null => {
    const neighbour = unit(minus(from, before));
    const turn = cross(neighbour, way);
    if (Math.abs(turn) < 1e-9) return plus(from, outward);
    return plus(from, neighbour, cross(outward, way) / turn);
  };
  const first = corner(a, at(edge - 1));
  const second = corner(b, at(edge + 2));
  if (!first || !second) return null;
  const moved = ring.map((point, index) => {
    if (index === edge % ring.length) return first;
    return index === (edge + 1) % ring.length ? second : point;
  });
  // An edge that is moved past the opposite one would turn the outline inside out.
  return signedArea(moved) * Math.sign(signedArea(ring)) > 1e-6 ? moved : null;
}
