import {
  cross,
  distance,
  dot,
  leftOf,
  length,
  middle,
  minus,
  type Point,
  plus,
  polar,
  type Ring,
  unit,
} from './points';

/** A line or an arc from `a` to `b`. The angle is 0 for a line, and positive for an arc that turns left. */
export interface Course {
  readonly a: Point;
  readonly b: Point;
  readonly angle: number;
}

interface ArcShape {
  readonly center: Point;
  readonly radius: number;
  /** Angle of the first point, as seen from the centre. */
  readonly start: number;
}

const isStraight = ({ angle }: Course): boolean => Math.abs(angle) < 1e-9;

export function arcOf({ a, b, angle }: Course): ArcShape {
  const chord = distance(a, b);
  const radius = chord / (2 * Math.sin(Math.abs(angle) / 2));
  const height = (chord / 2 / Math.tan(Math.abs(angle) / 2)) * Math.sign(angle);
  const center = plus(middle(a, b), leftOf(unit(minus(b, a))), height);
  return { center, radius, start: Math.atan2(a.y - center.y, a.x - center.x) };
}

export const courseLength = (course: Course): number =>
  isStraight(course) ? distance(course.a, course.b) : arcOf(course).radius * Math.abs(course.angle);

/** Returns the point at a distance along a course and to its left, and the direction of the course there. */
export function alongCourse(
  course: Course,
  along: number,
  left = 0,
): { readonly at: Point; readonly way: Point } {
  if (isStraight(course)) {
    const way = unit(minus(course.b, course.a));
    return { at: plus(plus(course.a, way, along), leftOf(way), left), way };
  }
  const { center, radius, start } = arcOf(course);
  const sense = Math.sign(course.angle);
  const angle = start + (sense * along) / radius;
  const way = { x: -Math.sin(angle) * sense, y: Math.cos(angle) * sense };
  return { at: polar(center, radius - sense * left, angle), way };
}

/**
 * An infinite line or full circle parallel to a course. The faces of two walls are cut where their carriers
 * meet.
 */
type Carrier =
  | { readonly kind: 'line'; readonly at: Point; readonly way: Point }
  | { readonly kind: 'circle'; readonly center: Point; readonly radius: number };

export function besideCourse(course: Course, left: number): Carrier {
  if (isStraight(course)) {
    const { at, way } = alongCourse(course, 0, left);
    return { kind: 'line', at, way };
  }
  const { center, radius } = arcOf(course);
  return { kind: 'circle', center, radius: radius - Math.sign(course.angle) * left };
}

/** Returns the crossing of two carriers that is closest to a point. */
export function crossing(one: Carrier, other: Carrier, near: Point): Point | null {
  const found = crossings(one, other);
  return found.reduce<Point | null>(
    (best, at) => (best && distance(best, near) <= distance(at, near) ? best : at),
    null,
  );
}

/** Returns all crossings of two carriers. */
export function crossings(one: Carrier, other: Carrier): readonly Point[] {
  if (one.kind === 'line' && other.kind === 'line') {
    const turn = cross(one.way, other.way);
    if (Math.abs(turn) < 1e-6) return [];
    return [plus(one.at, one.way, cross(minus(other.at, one.at), other.way) / turn)];
  }
  if (one.kind === 'line' && other.kind === 'circle') {
    const foot = dot(minus(other.center, one.at), one.way);
    const nearest = plus(one.at, one.way, foot);
    const half = Math.sqrt(other.radius ** 2 - distance(nearest, other.center) ** 2);
    return Number.isNaN(half) ? [] : [plus(nearest, one.way, half), plus(nearest, one.way, -half)];
  }
  if (one.kind === 'circle' && other.kind === 'line') return crossings(other, one);
  if (one.kind === 'circle' && other.kind === 'circle') {
    const between = minus(other.center, one.center);
    const apart = length(between);
    if (apart < 1e-9) return [];
    const along = (apart ** 2 + one.radius ** 2 - other.radius ** 2) / (2 * apart);
    const half = Math.sqrt(one.radius ** 2 - along ** 2);
    if (Number.isNaN(half)) return [];
    const foot = plus(one.center, unit(between), along);
    return [plus(foot, leftOf(unit(between)), half), plus(foot, leftOf(unit(between)), -half)];
  }
  return [];
}

/** An edge that is an arc. It runs from point `begIndex` to point `endIndex`. */
export interface EdgeArc {
  readonly begIndex: number;
  readonly endIndex: number;
  readonly arcAngle: number;
}

const ARC_STEP = Math.PI / 48;

/** Returns points along an arc, without its first but with its last point. */
export function arcSteps(course: Course, left = 0): Ring {
  if (isStraight(course)) return [plus(course.b, leftOf(unit(minus(course.b, course.a))), left)];
  const count = Math.max(4, Math.ceil(Math.abs(course.angle) / ARC_STEP));
  const all = courseLength(course);
  return Array.from(
    { length: count },
    (_, index) => alongCourse(course, (all * (index + 1)) / count, left).at,
  );
}

/** Returns the points of a ring or line, with its arcs replaced by short edges. */
export function withArcs(points: Ring, arcs: readonly EdgeArc[], closed = true): Ring {
  if (arcs.length === 0) return points;
  const angles = new Map(arcs.map(({ begIndex, arcAngle }) => [begIndex, arcAngle]));
  return points.flatMap((a, index) => {
    const b = points[index + 1] ?? (closed ? points[0] : undefined);
    const angle = angles.get(index);
    if (!b || !angle) return [a];
    return [a, ...arcSteps({ a, b, angle }).slice(0, -1)];
  });
}
