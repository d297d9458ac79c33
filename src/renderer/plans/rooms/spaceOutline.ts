import type { PlanElement, PlanPoint, PlanRing } from '../../../shared/cad/plan';
import { arcFromChord, normalizedAngle, pointOnCircle, segmentNormal } from '../../../shared/geometry/arcs';
import { EMPTY_BOUNDS, extendBounds } from '../../../shared/geometry/bounds';
import { pointDistance, pointSegmentDistance } from '../../../shared/geometry/rings';
import { segmentIntersection } from '../snap/SnapIndex';
import { simplifyPolyline, tracedOutline } from './roomOutline';
import { buildRoomRaster, type RoomRaster, roomLabelAt } from './roomRaster';

/** The outline of an enclosed space. */
export interface SpaceOutline {
  readonly ring: PlanRing;
  /** Angle of each edge, 0 where the edge is straight. */
  readonly arcs: readonly number[];
  /** Whether each edge lies on the face of a wall. */
  readonly exact: readonly boolean[];
}

/** A straight or curved line that a part of the outline follows. */
interface Side {
  readonly a: PlanPoint;
  readonly b: PlanPoint;
  /** Null for a straight one. */
  readonly circle: {
    readonly c: PlanPoint;
    readonly r: number;
    readonly a0: number;
    readonly sweep: number;
  } | null;
  readonly isFace: boolean;
}

/** A part of the traced outline that follows one side. */
interface Run {
  readonly side: Side | null;
  readonly points: PlanPoint[];
}

/** Sine of the angle between sides that don't cross at a corner. */
const PARALLEL = Math.sin((3 * Math.PI) / 180);
/** Largest distance in cells between the traced outline and the wall face that it follows. */
const REACH_CELLS = 2.5;
/** Where two faces are equally near, the traced outline goes to and fro between them, in runs below this length. */
const SHORTEST_RUN = 3;
/** Largest distance in cells between the steps of the traced outline and a straight line along them. */
const STEPS = 1.5;
/** Largest distance in metres between points that count as one corner. */
const SAME_CORNER = 0.01;

const isBoundary = ({ type, opening }: PlanElement) =>
  opening !== undefined || ['Wall', 'Column', 'CurtainWall', 'Railing'].includes(type);

/** Returns the outline of the space around a point, or null where the space is open. */
export function spaceOutline(
  elements: readonly PlanElement[],
  point: PlanPoint,
  raster: RoomRaster = buildRoomRaster(elements, isBoundary, point),
): SpaceOutline | null {
  const label = roomLabelAt(raster, point);
  if (label <= 0 || raster.open.has(label)) return null;
  const traced = tracedOutline(raster, label);
  const sides = runsAlong(traced, wallFaces(elements), REACH_CELLS * raster.cell).flatMap((run) =>
    run.side ? run : tracedSides(run, STEPS * raster.cell),
  );
  return sides.length < 2 ? null : outlineOf(sides, REACH_CELLS * raster.cell);
}

function wallFaces(elements: readonly PlanElement[]): readonly Side[] {
  return elements.flatMap(({ wall }): Side[] => {
    if (!wall || pointDistance(wall.a, wall.b) < 1e-6) return [];
    const { a, b, width, left = width / 2, right = width / 2 } = wall;
    const arc = wall.arc ? arcFromChord(a, b, wall.arcAngle ?? 0) : null;
    const normal = segmentNormal(a, b);
    return [left, -right].map((aside) => {
      if (!arc) {
        const beside = ({ x, y }: PlanPoint) => ({ x: x + normal.x * aside, y: y + normal.y * aside });
        return { a: beside(a), b: beside(b), circle: null, isFace: true };
      }
      const { c, a0, sweep } = arc;
      // The centre lies to the left of an arc that turns left.
      const r = Math.max(0, arc.r - aside * Math.sign(sweep));
      const [from, to] = [pointOnCircle(c, r, a0), pointOnCircle(c, r, a0 + sweep)];
      return { a: from, b: to, circle: { c, r, a0, sweep }, isFace: true };
    });
  });
}

function distanceFrom({ a, b, circle }: Side, point: PlanPoint): number {
  if (!circle) return pointSegmentDistance(point, a, b);
  const { c, r, a0, sweep } = circle;
  const angle = Math.atan2(point.y - c.y, point.x - c.x);
  const turned = normalizedAngle(sweep > 0 ? angle - a0 : a0 - angle);
  return turned <= Math.abs(sweep)
    ? Math.abs(pointDistance(c, point) - r)
    : Math.min(pointDistance(point, a), pointDistance(point, b));
}

/** Splits a traced ring where it goes over from one wall face to another, or to something else. */
function runsAlong(ring: PlanRing, faces: readonly Side[], reach: number): readonly Run[] {
  const { minX, minY, maxX, maxY } = extendBounds(EMPTY_BOUNDS, ring);
  const near = faces.filter(
    ({ a, b, circle }) =>
      circle !== null ||
      (Math.max(a.x, b.x) >= minX - reach &&
        Math.min(a.x, b.x) <= maxX + reach &&
        Math.max(a.y, b.y) >= minY - reach &&
        Math.min(a.y, b.y) <= maxY + reach),
  );
  const sideAt = (point: PlanPoint) => {
    let [nearest, least]: [Side | null, number] = [null, reach];
    for (const face of near) {
      const distance = distanceFrom(face, point);
      if (distance < least) [nearest, least] = [face, distance];
    }
    return nearest;
  };
  let runs = joinedRuns(ring.map((point) => ({ side: sideAt(point), points: [point] })));
  for (let at = shortestDetour(runs); at >= 0; at = shortestDetour(runs)) {
    runs = joinedRuns(runs.toSpliced(at, 1));
  }
  return runs;
}

/** Index of the shortest run in which the traced outline only goes to and fro at a corner, or -1. */
function shortestDetour(runs: readonly Run[]): number {
  let [shortest, length] = [-1, SHORTEST_RUN];
  for (const [at, run] of runs.entries()) {
    if (run.points.length >= length) continue;
    if (!isStep(run, runs.at(at - 1), runs[(at + 1) % runs.length]))
      [shortest, length] = [at, run.points.length];
  }
  return shortest;
}

const isSameRun = ({ side: one }: Run, { side: other }: Run): boolean =>
  one === other || (one !== null && other !== null && isSameLine(one, other));

/** Whether two straight faces continue each other, as those of walls in a row. */
function isSameLine(one: Side, other: Side): boolean {
  if (one.circle || other.circle) return false;
  return [other.a, other.b].every((end) => pointDistance(end, projected(one, end)) < 1e-3);
}

/** Whether a short run leads from one face to another that is parallel to it. */
function isStep({ side }: Run, before: Run | undefined, after: Run | undefined): boolean {
  const [one, other] = [before?.side, after?.side];
  if (!side || !one || !other || side.circle || one.circle || other.circle) return false;
  return turnBetween(one, other) < PARALLEL && turnBetween(one, side) > 0.5 && !isSameLine(one, other);
}

/** The sine of the angle between two straight sides. */
function turnBetween(one: Side, other: Side): number {
  const [n, m] = [segmentNormal(one.a, one.b), segmentNormal(other.a, other.b)];
  return Math.abs(n.x * m.y - n.y * m.x);
}

/** Joins neighbouring runs along the same side. The last one is followed by the first. */
function joinedRuns(runs: readonly Run[]): readonly Run[] {
  const joined: Run[] = [];
  for (const run of runs) {
    const last = joined.at(-1);
    if (last && isSameRun(last, run)) last.points.push(...run.points);
    else joined.push({ ...run, points: [...run.points] });
  }
  const [first, ...others] = joined;
  const end = others.pop();
  return first && end && isSameRun(end, first)
    ? [{ ...first, points: [...end.points, ...first.points] }, ...others]
    : joined;
}

/** What follows no wall, such as the outline of a column, keeps the lines that were traced. */
function tracedSides({ points }: Run, tolerance: number): readonly Run[] {
  const line = simplifyPolyline(points, tolerance);
  return line.slice(1).flatMap((b, at) => {
    const a = line[at];
    return a ? [{ side: { a, b, circle: null, isFace: false }, points: [a, b] }] : [];
  });
}

interface Edge {
  readonly from: PlanPoint;
  readonly arc: number;
  readonly isExact: boolean;
}

function outlineOf(runs: readonly Run[], reach: number): SpaceOutline {
  const corners = runs.map((run, at) => cornersBetween(run, runs[(at + 1) % runs.length] ?? run, reach));
  const edges = runs.flatMap(({ side, points }, at): Edge[] => {
    const [from, to, ...jog] = [...(corners.at(at - 1)?.slice(-1) ?? []), ...(corners[at] ?? [])];
    const middle = points[Math.floor(points.length / 2)];
    if (!from || !to || !side || !middle) return [];
    const arc = side.circle ? sweepThrough(side.circle.c, from, middle, to) : 0;
    const isEmpty = pointDistance(from, to) < 1e-4;
    return [
      ...(isEmpty ? [] : [{ from, arc, isExact: side.isFace }]),
      ...(jog.length > 0 ? [{ from: to, arc: 0, isExact: false }] : []),
    ];
  });
  const all =
    edges.length < 3 ? edges.flatMap((edge, at) => halves(edge, edges[(at + 1) % edges.length])) : edges;
  return {
    ring: all.map(({ from }) => from),
    arcs: all.map(({ arc }) => arc),
    exact: all.map(({ isExact }) => isExact),
  };
}

/** Where one side ends and the next begins: one point, or two where parallel sides lie apart. */
function cornersBetween(run: Run, next: Run, reach: number): readonly PlanPoint[] {
  const [end, begin] = [run.points.at(-1), next.points[0]];
  if (!end || !begin || !run.side || !next.side) return [];
  const [one, other] = [run.side, next.side];
  const change = { x: (end.x + begin.x) / 2, y: (end.y + begin.y) / 2 };
  let at = change;
  // Each step crosses the tangents of curved sides. Straight ones have met after the first.
  for (let step = 0; step < 8; step++) {
    const [a, b] = [tangent(one, at), tangent(other, at)];
    const turn = Math.abs((a.bx - a.ax) * (b.by - b.ay) - (a.by - a.ay) * (b.bx - b.ax));
    const crossing = turn < PARALLEL ? null : segmentIntersection(a, b, { a: true, b: true });
    // In a narrow corner, the traced outline turns back early.
    if (!crossing || pointDistance(crossing, change) > (3 * reach) / turn)
      return besideEachOther(one, other, at);
    at = crossing;
  }
  return [at];
}

function besideEachOther(one: Side, other: Side, at: PlanPoint): readonly PlanPoint[] {
  const [from, to] = [projected(one, at), projected(other, at)];
  if (pointDistance(from, to) > SAME_CORNER) return [from, to];
  // A curved wall that goes on from a straight one meets it at their ends.
  const ends = [one.a, one.b].filter((end) => distanceFrom(other, end) < SAME_CORNER);
  return [ends.toSorted((a, b) => pointDistance(a, at) - pointDistance(b, at))[0] ?? from];
}

function projected({ a, b, circle }: Side, point: PlanPoint): PlanPoint {
  if (circle) {
    const { c, r } = circle;
    return pointOnCircle(c, r, Math.atan2(point.y - c.y, point.x - c.x));
  }
  const { x, y } = segmentNormal(a, b);
  const aside = (point.x - a.x) * x + (point.y - a.y) * y;
  return { x: point.x - x * aside, y: point.y - y * aside };
}

/** One metre of the line that touches a side near a point. */
function tangent(side: Side, point: PlanPoint) {
  const { x: ax, y: ay } = projected(side, point);
  const { x, y } = side.circle
    ? segmentNormal(side.circle.c, { x: ax, y: ay })
    : { x: segmentNormal(side.a, side.b).y, y: -segmentNormal(side.a, side.b).x };
  return { ax, ay, bx: ax + x, by: ay + y };
}

/** The angle from one point of a circle to another, on the side of a third. */
function sweepThrough(centre: PlanPoint, from: PlanPoint, middle: PlanPoint, to: PlanPoint): number {
  const angleOf = ({ x, y }: PlanPoint) => Math.atan2(y - centre.y, x - centre.x);
  const sweep = normalizedAngle(angleOf(to) - angleOf(from));
  return normalizedAngle(angleOf(middle) - angleOf(from)) <= sweep ? sweep : sweep - 2 * Math.PI;
}

/** An outline has at least three corners: a half circle gets one in its arc. */
function halves(edge: Edge, next: Edge | undefined): readonly Edge[] {
  const arc = next && arcFromChord(edge.from, next.from, edge.arc);
  if (!arc) return [edge];
  const half = { ...edge, arc: edge.arc / 2 };
  return [half, { ...half, from: pointOnCircle(arc.c, arc.r, arc.a0 + arc.sweep / 2) }];
}
