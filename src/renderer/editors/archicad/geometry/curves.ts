import type { PlanElement, PlanPoint } from '../../../../shared/cad/plan';
import {
  type Arc,
  arcEndAfter,
  arcFromChord,
  arcPoints,
  ellipseArcPoints,
} from '../../../../shared/geometry/arcs';
import { type Curve, meetings, shareAlongArc } from '../../../../shared/geometry/curves';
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

/** Returns the position of a point along a course, from 0 at its start to 1 at its end. */
export function shareAlong({ a, b, arc }: Course, point: PlanPoint): number {
  if (arc) return shareAlongArc(arc, point);
  return dot(minus(point, a), minus(b, a)) / (pointDistance(a, b) ** 2 || 1);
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
