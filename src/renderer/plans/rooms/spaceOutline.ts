import type { PlanElement, PlanPoint, PlanRing } from '../../../shared/cad/plan';
import { arcFromChord, normalizedAngle, pointOnCircle, segmentNormal } from '../../../shared/geometry/arcs';
import { pointDistance } from '../../../shared/geometry/rings';
import { segmentIntersection } from '../snap/SnapIndex';
import { distanceFrom, type OutlinePart, outlineParts, PARALLEL, projected, type Side } from './outlineParts';
import { tracedOutline } from './roomOutline';
import { buildRoomRaster, type RoomRaster, roomLabelAt } from './roomRaster';

/** The outline of an enclosed space. */
export interface SpaceOutline {
  readonly ring: PlanRing;
  /** Arc angle of each edge, or 0 if the edge is straight. */
  readonly arcs: readonly number[];
  /** Whether each edge lies on the face of a wall. */
  readonly exact: readonly boolean[];
}

interface Edge {
  readonly from: PlanPoint;
  readonly arc: number;
  readonly isExact: boolean;
}

/** Largest distance in cells between the traced outline and the wall face that it follows. */
const REACH_CELLS = 2.5;
/** Largest distance in metres between points that count as the same corner. */
const SAME_CORNER = 0.01;
/**
 * Maximum number of iterations for the intersection of curved sides. Each doubles the number of correct
 * digits.
 */
const MAX_STEPS = 8;

const isBoundary = ({ type, opening }: PlanElement) =>
  opening !== undefined || ['Wall', 'Column', 'CurtainWall', 'Railing'].includes(type);

/** Returns the outline of the space around a point, or null if the space is open. */
export function spaceOutline(
  elements: readonly PlanElement[],
  point: PlanPoint,
  raster: RoomRaster = buildRoomRaster(elements, isBoundary, point),
): SpaceOutline | null {
  const label = roomLabelAt(raster, point);
  if (label <= 0 || raster.open.has(label)) return null;
  const reach = REACH_CELLS * raster.cell;
  const parts = outlineParts(tracedOutline(raster, label), elements, raster.cell, reach);
  if (parts.length < 2) return null;
  const edges = edgesAlong(parts, reach);
  const all =
    edges.length < 3 ? edges.flatMap((edge, at) => halves(edge, edges[(at + 1) % edges.length])) : edges;
  return {
    ring: all.map(({ from }) => from),
    arcs: all.map(({ arc }) => arc),
    exact: all.map(({ isExact }) => isExact),
  };
}

function edgesAlong(parts: readonly OutlinePart[], reach: number): readonly Edge[] {
  const corners = parts.map((part, at) =>
    cornersBetween(part, parts[(at + 1) % parts.length] ?? part, reach),
  );
  return parts.flatMap(({ side, middle }, at) => {
    const from = corners.at(at - 1)?.at(-1);
    const [to, afterStep] = corners[at] ?? [];
    if (!from || !to) return [];
    const arc = side.arc ? sweepThrough(side.arc.c, from, middle, to) : 0;
    return [
      ...(pointDistance(from, to) < 1e-4 ? [] : [{ from, arc, isExact: side.isFace }]),
      ...(afterStep ? [{ from: to, arc: 0, isExact: false }] : []),
    ];
  });
}

/** Returns the corner between two parts: one point, or two if the sides are parallel and apart. */
function cornersBetween(
  { side: one, end }: OutlinePart,
  { side: other, start }: OutlinePart,
  reach: number,
): readonly [PlanPoint, PlanPoint?] {
  const change = { x: (end.x + start.x) / 2, y: (end.y + start.y) / 2 };
  let at = change;
  for (let step = 0; step < MAX_STEPS; step++) {
    const a = tangent(one, at);
    const b = tangent(other, at);
    const turn = Math.abs((a.bx - a.ax) * (b.by - b.ay) - (a.by - a.ay) * (b.bx - b.ax));
    const crossing = turn < PARALLEL ? null : segmentIntersection(a, b, { a: true, b: true });
    // The trace doesn't reach into narrow corners, so the corner may lie some distance away from it.
    if (!crossing || pointDistance(crossing, change) > (3 * reach) / turn)
      return cornersOfParallelSides(one, other, at);
    at = crossing;
  }
  return [at];
}

function cornersOfParallelSides(one: Side, other: Side, at: PlanPoint): readonly [PlanPoint, PlanPoint?] {
  const from = projected(one, at);
  const to = projected(other, at);
  if (pointDistance(from, to) > SAME_CORNER) return [from, to];
  // A curved wall that continues a straight one meets it at their ends.
  const ends = [one.a, one.b].filter((end) => distanceFrom(other, end) < SAME_CORNER);
  return [ends.toSorted((a, b) => pointDistance(a, at) - pointDistance(b, at))[0] ?? from];
}

/** Returns a segment of one metre on the tangent of a side near a point. */
function tangent(side: Side, point: PlanPoint) {
  const { x: ax, y: ay } = projected(side, point);
  const normal = segmentNormal(side.a, side.b);
  const direction = side.arc ? segmentNormal(side.arc.c, { x: ax, y: ay }) : { x: normal.y, y: -normal.x };
  return { ax, ay, bx: ax + direction.x, by: ay + direction.y };
}

/** Returns the angle from one point of a circle to another, passing through `middle`. */
function sweepThrough(centre: PlanPoint, from: PlanPoint, middle: PlanPoint, to: PlanPoint): number {
  const angleOf = ({ x, y }: PlanPoint) => Math.atan2(y - centre.y, x - centre.x);
  const sweep = normalizedAngle(angleOf(to) - angleOf(from));
  return normalizedAngle(angleOf(middle) - angleOf(from)) <= sweep ? sweep : sweep - 2 * Math.PI;
}

/**
 * Splits an arc at its middle. Used for outlines with two edges, because an outline needs at least three
 * corners.
 */
function halves(edge: Edge, next: Edge | undefined): readonly Edge[] {
  const arc = next && arcFromChord(edge.from, next.from, edge.arc);
  if (!arc) return [edge];
  const half = { ...edge, arc: edge.arc / 2 };
  return [half, { ...half, from: pointOnCircle(arc.c, arc.r, arc.a0 + arc.sweep / 2) }];
}
