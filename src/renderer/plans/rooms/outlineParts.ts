import type { PlanElement, PlanPoint, PlanRing } from '../../../shared/cad/plan';
import { arcFromChord, normalizedAngle, pointOnCircle, segmentNormal } from '../../../shared/geometry/arcs';
import { type Bounds2, EMPTY_BOUNDS, extendBounds } from '../../../shared/geometry/bounds';
import { pointDistance, pointSegmentDistance } from '../../../shared/geometry/rings';
import { railingLines } from './railingLines';
import { simplifyPolyline } from './roomOutline';

/** A straight or curved line that a part of an outline follows. */
export interface Side {
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  /** The arc, or null for a straight line. */
  readonly arc: {
    readonly c: PlanPoint;
    readonly r: number;
    readonly a0: number;
    readonly sweep: number;
  } | null;
  /** Whether this is the face of a wall or the side of a railing. */
  readonly isFace: boolean;
}

/** A part of a traced outline that follows one side. */
export interface OutlinePart {
  readonly side: Side;
  /** Points of the traced outline near the side. */
  readonly start: PlanPoint;
  readonly middle: PlanPoint;
  readonly end: PlanPoint;
}

/** Sine of the largest angle between sides that count as parallel. */
export const PARALLEL = Math.sin((3 * Math.PI) / 180);
/**
 * Length in points below which a run is a detour. Where two faces are equally near, the traced outline
 * alternates between them in short runs.
 */
const MIN_RUN = 3;
/** Largest distance in cells between the stepped trace and the straight line that replaces it. */
const STEPS = 1.5;
/** Minimum length in metres of a line that belongs to a rail. */
const MIN_RAIL = 0.3;
/** Number of neighbouring points that share one search for nearby faces. */
const POINTS_AT_ONCE = 32;

/**
 * Splits the traced outline of a region into parts that each follow the face of one wall or railing. Where
 * neither is near, such as around a column, the parts are straight lines along the trace.
 */
export function outlineParts(
  traced: PlanRing,
  elements: readonly PlanElement[],
  cell: number,
  reach: number,
): readonly OutlinePart[] {
  const at = (index: number) => traced.at(index % traced.length) ?? { x: 0, y: 0 };
  const faces = [...wallFaces(elements), ...railingSides(elements)];
  return runsAlong(nearestFaces(traced, faces, reach)).flatMap(({ side, from, to }) => {
    if (side) return { side, start: at(from), middle: at(Math.floor((from + to) / 2)), end: at(to) };
    const points = Array.from({ length: to - from + 1 }, (_, index) => at(from + index));
    return straightParts(simplifyPolyline(points, STEPS * cell));
  });
}

const straightParts = (line: PlanRing): readonly OutlinePart[] =>
  line.slice(1).flatMap((b, index) => {
    const a = line[index];
    return a ? [{ side: { a, b, arc: null, isFace: false }, start: a, middle: a, end: b }] : [];
  });

function wallFaces(elements: readonly PlanElement[]): readonly Side[] {
  return elements.flatMap(({ wall }): Side[] => {
    if (!wall || pointDistance(wall.a, wall.b) < 1e-6) return [];
    const { a, b, width, left = width / 2, right = width / 2 } = wall;
    const course = wall.arc ? arcFromChord(a, b, wall.arcAngle ?? 0) : null;
    const normal = segmentNormal(a, b);
    return [left, -right].map((aside) => {
      if (!course) {
        const beside = ({ x, y }: PlanPoint) => ({ x: x + normal.x * aside, y: y + normal.y * aside });
        return { a: beside(a), b: beside(b), arc: null, isFace: true };
      }
      // The centre of an arc that turns left lies on its left side.
      const arc = { ...course, r: Math.max(0, course.r - aside * Math.sign(course.sweep)) };
      const { c, r, a0, sweep } = arc;
      return { a: pointOnCircle(c, r, a0), b: pointOnCircle(c, r, a0 + sweep), arc, isFace: true };
    });
  });
}

/** Returns the long lines of railings. Short ones belong to posts, which the outline of a room passes by. */
const railingSides = (elements: readonly PlanElement[]): readonly Side[] =>
  elements.flatMap(railingLines).flatMap((line) =>
    line.slice(1).flatMap((b, index): Side[] => {
      const a = line[index];
      return a && pointDistance(a, b) > MIN_RAIL ? [{ a, b, arc: null, isFace: true }] : [];
    }),
  );

/** Returns the nearest face for each point, or null if none is within reach. */
function nearestFaces(points: PlanRing, faces: readonly Side[], reach: number): readonly (Side | null)[] {
  const nearest: (Side | null)[] = [];
  for (let from = 0; from < points.length; from += POINTS_AT_ONCE) {
    const group = points.slice(from, from + POINTS_AT_ONCE);
    const bounds = extendBounds(EMPTY_BOUNDS, group);
    const near = faces.filter((face) => face.arc || isBeside(face, bounds, reach));
    for (const point of group) {
      let best: Side | null = null;
      let least = reach;
      for (const face of near) {
        const distance = distanceFrom(face, point);
        if (distance < least) [best, least] = [face, distance];
      }
      nearest.push(best);
    }
  }
  return nearest;
}

const isBeside = ({ a, b }: Side, { minX, minY, maxX, maxY }: Bounds2, reach: number): boolean =>
  Math.max(a.x, b.x) >= minX - reach &&
  Math.min(a.x, b.x) <= maxX + reach &&
  Math.max(a.y, b.y) >= minY - reach &&
  Math.min(a.y, b.y) <= maxY + reach;

export function distanceFrom({ a, b, arc }: Side, point: PlanPoint): number {
  if (!arc) return pointSegmentDistance(point, a, b);
  const { c, r, a0, sweep } = arc;
  const angle = Math.atan2(point.y - c.y, point.x - c.x);
  const turned = normalizedAngle(sweep > 0 ? angle - a0 : a0 - angle);
  return turned <= Math.abs(sweep)
    ? Math.abs(pointDistance(c, point) - r)
    : Math.min(pointDistance(point, a), pointDistance(point, b));
}

/**
 * Neighbouring points of a ring that follow the same side. If a run passes the end of the ring, `to` is
 * larger than the last index.
 */
interface Run {
  readonly side: Side | null;
  readonly from: number;
  readonly to: number;
}

/** Groups the points of a ring by their sides and removes the detours that the trace makes at corners. */
function runsAlong(sides: readonly (Side | null)[]): readonly Run[] {
  let runs = joinedRuns(
    sides.map((side, index) => ({ side, from: index, to: index })),
    sides.length,
  );
  for (let at = shortestDetour(runs); at >= 0; at = shortestDetour(runs)) {
    runs = joinedRuns(runs.toSpliced(at, 1), sides.length);
  }
  return runs;
}

/** Joins neighbouring runs that follow the same side. The last run is followed by the first. */
function joinedRuns(runs: readonly Run[], count: number): readonly Run[] {
  const joined: Run[] = [];
  for (const run of runs) {
    const last = joined.at(-1);
    if (last && isSameRun(last, run)) joined[joined.length - 1] = { ...last, to: run.to };
    else joined.push(run);
  }
  const [first, ...others] = joined;
  const last = others.at(-1);
  if (!first || !last || !isSameRun(last, first)) return joined;
  return [...others.slice(0, -1), { ...last, to: first.to + count }];
}

const isSameRun = ({ side: one }: Run, { side: other }: Run): boolean =>
  one === other || (one !== null && other !== null && isSameLine(one, other));

/** Returns the index of the shortest detour at a corner, or -1 if there is none. */
function shortestDetour(runs: readonly Run[]): number {
  let shortest = -1;
  let length = MIN_RUN;
  for (const [at, run] of runs.entries()) {
    const points = run.to - run.from + 1;
    if (points >= length || isStep(run, runs.at(at - 1), runs[(at + 1) % runs.length])) continue;
    [shortest, length] = [at, points];
  }
  return shortest;
}

/** Whether a short run connects two parallel faces. Such a run is a step in the wall, not a detour. */
function isStep({ side }: Run, before: Run | undefined, after: Run | undefined): boolean {
  const sideBefore = before?.side;
  const sideAfter = after?.side;
  if (!side || !sideBefore || !sideAfter || side.arc || sideBefore.arc || sideAfter.arc) return false;
  return (
    turnBetween(sideBefore, sideAfter) < PARALLEL &&
    turnBetween(sideBefore, side) > 0.5 &&
    !isSameLine(sideBefore, sideAfter)
  );
}

/** Returns the sine of the angle between two straight sides. */
function turnBetween(one: Side, other: Side): number {
  const n = segmentNormal(one.a, one.b);
  const m = segmentNormal(other.a, other.b);
  return Math.abs(n.x * m.y - n.y * m.x);
}

/** Whether two straight faces lie on the same line, such as those of walls in a row. */
function isSameLine(one: Side, other: Side): boolean {
  if (one.arc || other.arc) return false;
  return [other.a, other.b].every((end) => pointDistance(end, projected(one, end)) < 1e-3);
}

/** Returns the nearest point on a side that is extended beyond its ends. */
export function projected({ a, b, arc }: Side, point: PlanPoint): PlanPoint {
  if (arc) return pointOnCircle(arc.c, arc.r, Math.atan2(point.y - arc.c.y, point.x - arc.c.x));
  const { x, y } = segmentNormal(a, b);
  const aside = (point.x - a.x) * x + (point.y - a.y) * y;
  return { x: point.x - x * aside, y: point.y - y * aside };
}
