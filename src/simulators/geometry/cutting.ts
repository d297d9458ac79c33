import { alongCourse, arcOf, besideCourse, type Course, courseLength, crossings } from './curves';
import { cross, distance, dot, leftOf, minus, type Point, plus, type Ring, signedArea, unit } from './points';

/** A straight cut between two points. */
export interface Cut {
  readonly a: Point;
  readonly b: Point;
}

/** What ends on a line counts as crossing it. */
const TOUCHING = 0.002;

const isWithin = ({ a, b }: Cut, at: Point): boolean => {
  const along = dot(minus(at, a), unit(minus(b, a)));
  return along > -TOUCHING && along < distance(a, b) + TOUCHING;
};

/** How far along the course a point on it lies. */
function alongOf(course: Course, at: Point): number {
  if (Math.abs(course.angle) < 1e-9) return dot(minus(at, course.a), unit(minus(course.b, course.a)));
  const { center, radius, start } = arcOf(course);
  const turn = (Math.atan2(at.y - center.y, at.x - center.x) - start) * Math.sign(course.angle);
  const full = 2 * Math.PI;
  return ((((turn + 1e-9) % full) + full) % full) * radius;
}

/** How far along the course the cut crosses it, without its ends. */
export function cutsOf(course: Course, cut: Cut): readonly number[] {
  const line = { kind: 'line', at: cut.a, way: unit(minus(cut.b, cut.a)) } as const;
  const all = courseLength(course);
  return crossings(besideCourse(course, 0), line)
    .filter((at) => isWithin(cut, at))
    .map((at) => alongOf(course, at))
    .filter((along) => along > TOUCHING && along < all - TOUCHING)
    .sort((one, other) => one - other);
}

/** A part of a course. */
export function partOf(course: Course, from: number, to: number): Course {
  const angle = (course.angle * (to - from)) / courseLength(course);
  return { a: alongCourse(course, from).at, b: alongCourse(course, to).at, angle };
}

/** The two sides of an area along the endless line through a cut; null when it lies on one side. */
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

/** Moves one edge of an outline outwards; its neighbours grow or shrink along their own way. */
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
  // One that is moved across its opposite would turn the outline over.
  return signedArea(moved) * Math.sign(signedArea(ring)) > 1e-6 ? moved : null;
}
