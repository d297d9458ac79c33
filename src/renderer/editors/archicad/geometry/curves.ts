import type { PlanElement, PlanPoint } from '../../../../shared/cad/plan';
import {
  type Arc,
  arcEndAfter,
  arcFromChord,
  arcPoints,
  ellipseArcPoints,
  normalizedAngle,
} from '../../../../shared/geometry/arcs';
import { pointDistance } from '../../../../shared/geometry/rings';
import {
  areParallel,
  elementContours,
  type PointPair,
  polylineSegments,
  ringEdges,
  segmentArcAngle,
  straightSegment,
} from './contours';
import { dot, minus, unitVector } from './points';

export type Curve =
  | { readonly line: true; readonly p: PlanPoint; readonly d: PlanPoint }
  | { readonly line: false; readonly c: PlanPoint; readonly r: number };

/** Returns the points where two infinite lines or whole circles meet. */
export function meetings(a: Curve, b: Curve): PlanPoint[] {
  if (a.line) return b.line ? lineAndLine(a, b) : lineAndCircle(a, b);
  return b.line ? lineAndCircle(b, a) : circleAndCircle(a, b);
}

type Line = Extract<Curve, { line: true }>;
type Circle = Extract<Curve, { line: false }>;

function lineAndLine(a: Line, b: Line): PlanPoint[] {
  const cross = a.d.x * b.d.y - a.d.y * b.d.x;
  if (Math.abs(cross) < 1e-9) return [];
  const along = ((b.p.x - a.p.x) * b.d.y - (b.p.y - a.p.y) * b.d.x) / cross;
  return [{ x: a.p.x + a.d.x * along, y: a.p.y + a.d.y * along }];
}

function lineAndCircle({ p, d }: Line, { c, r }: Circle): PlanPoint[] {
  const wx = p.x - c.x;
  const wy = p.y - c.y;
  const along = wx * d.x + wy * d.y;
  const squared = along * along - (wx * wx + wy * wy - r * r);
  if (squared < -1e-9) return [];
  const root = Math.sqrt(Math.max(0, squared));
  return [-along - root, -along + root].map((s) => ({ x: p.x + d.x * s, y: p.y + d.y * s }));
}

function circleAndCircle(a: Circle, b: Circle): PlanPoint[] {
  const distance = pointDistance(a.c, b.c);
  const meets = distance >= 1e-9 && distance <= a.r + b.r + 1e-9 && distance >= Math.abs(a.r - b.r) - 1e-9;
  if (!meets) return [];
  const along = (distance * distance + a.r * a.r - b.r * b.r) / (2 * distance);
  const aside = Math.sqrt(Math.max(0, a.r * a.r - along * along));
  const l = (b.c.x - a.c.x) / distance;
  const m = (b.c.y - a.c.y) / distance;
  const base = { x: a.c.x + l * along, y: a.c.y + m * along };
  return [
    { x: base.x - m * aside, y: base.y + l * aside },
    { x: base.x + m * aside, y: base.y - l * aside },
  ];
}

/** A straight or curved line of an element. */
export interface Course {
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  /** Null if the line is straight. */
  readonly arc: Arc | null;
}

const TURN = 2 * Math.PI;
/** Angle in radians per piece of an ellipse. */
const ELLIPSE_STEP = Math.PI / 180;

const straightCourse = ([a, b]: PointPair): Course => ({ a, b, arc: null });

const curvedCourse = (a: PlanPoint, b: PlanPoint, angle: number): Course => ({
  a,
  b,
  arc: arcFromChord(a, b, angle),
});

/** Returns the lines of an element: its reference line, or its edges with their true curves. */
export function elementCourses(element: PlanElement): readonly Course[] {
  const { wall, arc, mesh, type } = element;
  const straight = straightSegment(element);
  if (straight) return [straightCourse(straight)];
  if (wall) return [curvedCourse(wall.a, wall.b, wall.arcAngle ?? 0)];
  if (arc) return arcCourses(arc, arc.whole === true || type === 'Circle');
  if (mesh) return [];
  return elementContours(element).flatMap(({ pts, arcs, closed }) =>
    (closed ? ringEdges(pts) : polylineSegments(pts)).map(([a, b], at) =>
      curvedCourse(a, b, segmentArcAngle(arcs, at)),
    ),
  );
}

function arcCourses(arc: PlanElement['arc'] & object, isWhole: boolean): readonly Course[] {
  const { origin: c, radius: r, ratio, angle, begAngle, endAngle } = arc;
  const end = isWhole ? begAngle + TURN : arcEndAfter(begAngle, endAngle);
  if (Math.abs((ratio || 1) - 1) > 1e-6) {
    const points = ellipseArcPoints(c, r, ratio, angle, begAngle, end, ELLIPSE_STEP);
    return polylineSegments(points).map(straightCourse);
  }
  const curve = { c, r, a0: begAngle + angle, sweep: Math.min(TURN, end - begAngle) };
  const [a = c, b = c] = [0, -1].map((index) => arcPoints(curve).at(index));
  return [{ a, b, arc: curve }];
}

function curveOf({ a, b, arc }: Course): Curve | null {
  if (arc) return { line: false, c: arc.c, r: arc.r };
  const d = unitVector(minus(b, a));
  return d && { line: true, p: a, d };
}

/**
 * Returns the position of a point along a course, from 0 at its start to 1 at its end. Points beyond the ends
 * of an arc have a position above 1.
 */
export function shareAlong({ a, b, arc }: Course, point: PlanPoint): number {
  if (!arc) return dot(minus(point, a), minus(b, a)) / (pointDistance(a, b) ** 2 || 1);
  const { c, a0, sweep } = arc;
  const turned = normalizedAngle((Math.atan2(point.y - c.y, point.x - c.x) - a0) * Math.sign(sweep));
  // Rounding can place the start of an arc just before itself.
  return (TURN - turned < 1e-9 ? 0 : turned) / Math.abs(sweep);
}

/** Returns the direction of a course at one of its points. */
export function directionAt({ a, b, arc }: Course, point: PlanPoint): PlanPoint {
  const along = arc ? { x: arc.c.y - point.y, y: point.x - arc.c.x } : minus(b, a);
  return unitVector(along) ?? along;
}

/**
 * Returns the points where a course crosses another one. Courses that only touch or lie on each other don't
 * cross.
 */
export function courseCrossings(course: Course, other: Course): readonly PlanPoint[] {
  const curve = curveOf(course);
  const otherCurve = curveOf(other);
  if (!curve || !otherCurve) return [];
  const origin = { x: 0, y: 0 };
  return meetings(curve, otherCurve).filter((at) => {
    const share = shareAlong(other, at);
    const isOn = share >= -1e-9 && share <= 1 + 1e-9;
    return isOn && !areParallel([origin, directionAt(course, at)], [origin, directionAt(other, at)]);
  });
}

/** Returns the points where an infinite line crosses the elements. */
export const lineCrossings = (line: PointPair, elements: readonly PlanElement[]): readonly PlanPoint[] =>
  elements.flatMap(elementCourses).flatMap((course) => courseCrossings(straightCourse(line), course));
