import type { OutlineArc, PlanPoint } from '../../../../../shared/cad/plan';
import { arcFromChord, circleThrough3, tangentArc } from '../../../../../shared/geometry/arcs';
import { shareAlongArc } from '../../../../../shared/geometry/curves';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { type Contour, outwardIsRight, segmentArcAngle } from '../../geometry/contours';
import { offsetPolygon } from '../../geometry/offsetPolygon';
import { roundCoord, roundPoint, unitVector } from '../../geometry/points';
import type { ChangedContour } from './elementOutline';

/** Distance in metres below which two nodes count as the same. */
export const SAME_NODE = 0.001;
const MIN_SWEEP = 1e-4;

export type ContourAction = 'moveNode' | 'insertNode' | 'curveEdge' | 'tangentEdge' | 'offsetAll';

/** Index of a contour and of a node or edge in it. */
export interface ContourPlace {
  readonly contour: number;
  readonly index: number;
}

/** Returns the contour after an edit that ends at a point, or null if it can't end there. */
export function changedContour(
  contour: Contour,
  action: ContourAction,
  place: ContourPlace,
  point: PlanPoint,
): ChangedContour | null {
  const { index } = place;
  const { pts, arcs } = contour;
  const at = roundPoint(point);
  switch (action) {
    case 'moveNode':
      return movedNode(contour, index, at);
    case 'insertNode':
      return {
        pts: pts.toSpliced(index + 1, 0, at),
        arcs: arcs.flatMap((arc) => splitArc(arc, contour, index, at)),
      };
    case 'curveEdge':
    case 'tangentEdge': {
      const angle = edgeSweep(contour, index, point, action === 'tangentEdge');
      const others = arcs.filter(({ b }) => b !== index);
      return { pts, arcs: angle === 0 ? others : [...others, { b: index, e: index + 1, angle }] };
    }
    case 'offsetAll': {
      const moved = offsetPolygon(pts, arcs, distanceOut(contour, place, point), place.contour);
      return moved && { ...moved, pts: moved.pts.map(roundPoint) };
    }
  }
}

/** Moves a node. A node that is dropped on its neighbour is removed, if enough others remain. */
function movedNode({ pts, arcs, closed }: Contour, index: number, at: PlanPoint): ChangedContour {
  const count = pts.length;
  const isEnd = !closed && (index === 0 || index === count - 1);
  const neighbours = [pts.at(index - 1), pts[(index + 1) % count]];
  const meets = neighbours.some((other) => other && pointDistance(other, at) <= SAME_NODE);
  if (isEnd || !meets || count <= (closed ? 3 : 2)) return { pts: pts.with(index, at), arcs };
  const before = (index + count - 1) % count;
  return {
    pts: pts.toSpliced(index, 1),
    arcs: arcs.flatMap((arc) => {
      if (arc.b === index || arc.b === before) return [];
      return arc.b > index ? [{ ...arc, b: arc.b - 1, e: arc.b }] : [arc];
    }),
  };
}

/** Divides the arc of an edge at a new node. Other arcs only get their new numbers. */
function splitArc(arc: OutlineArc, { pts }: Contour, edge: number, at: PlanPoint): readonly OutlineArc[] {
  const later = { ...arc, b: arc.b + 1, e: arc.b + 2 };
  if (arc.b !== edge) return [arc.b > edge ? later : arc];
  const before = sweepUntil(pts[edge], pts[(edge + 1) % pts.length], arc.angle, at);
  return [
    { b: edge, e: edge + 1, angle: before },
    { ...later, angle: arc.angle - before },
  ].filter(({ angle }) => Math.abs(angle) > MIN_SWEEP);
}

/** Returns the part of an arc's sweep from its start to the direction of a point, seen from the centre. */
function sweepUntil(from: PlanPoint | undefined, to: PlanPoint | undefined, sweep: number, point: PlanPoint) {
  const arc = from && to && arcFromChord(from, to, sweep);
  if (!arc) return sweep / 2;
  const share = shareAlongArc(arc, point);
  if (share <= 1) return sweep * share;
  // Beyond the ends of the arc, the nearer end counts.
  const whole = (2 * Math.PI) / Math.abs(sweep);
  return share - 1 < whole - share ? sweep : 0;
}

/**
 * Returns the arc angle of an edge that passes through the point or, if `isTangent`, starts in its direction.
 * 0 means straight.
 */
export function sweepThrough(a: PlanPoint, b: PlanPoint, point: PlanPoint, isTangent: boolean): number {
  const tangent = unitVector({ x: point.x - a.x, y: point.y - a.y });
  const arc = isTangent ? tangent && tangentArc(a, tangent, b) : circleThrough3(a, point, b);
  return arc && Math.abs(arc.sweep) > MIN_SWEEP ? roundCoord(arc.sweep) : 0;
}

function edgeSweep({ pts }: Contour, index: number, point: PlanPoint, isTangent: boolean): number {
  const a = pts[index];
  const b = pts[(index + 1) % pts.length];
  return a && b ? sweepThrough(a, b, point, isTangent) : 0;
}

/** Returns the distance of a point from an edge, in metres; negative inside the area. */
export function distanceOut(
  { pts, arcs }: Contour,
  { contour, index }: ContourPlace,
  point: PlanPoint,
): number {
  const a = pts[index];
  const b = pts[(index + 1) % pts.length];
  if (!a || !b) return 0;
  const out = outwardIsRight(pts, contour) ? 1 : -1;
  const arc = arcFromChord(a, b, segmentArcAngle(arcs, index));
  // The centre of an arc that turns left lies on its left side.
  if (arc) return (pointDistance(point, arc.c) - arc.r) * out * Math.sign(arc.sweep);
  const dx = b.x - a.x;
  const dy = b.y - a.y;
  const length = pointDistance(a, b) || 1;
  return (((point.x - a.x) * dy - (point.y - a.y) * dx) / length) * out;
}

/** Returns the point at a distance outside an edge, next to its start. */
export function pointOutside(contour: Contour, place: ContourPlace, distance: number): PlanPoint | null {
  const { pts, arcs } = contour;
  const a = pts[place.index];
  const b = pts[(place.index + 1) % pts.length];
  if (!a || !b) return null;
  const arc = arcFromChord(a, b, segmentArcAngle(arcs, place.index));
  const normal = unitVector(arc ? { x: a.x - arc.c.x, y: a.y - arc.c.y } : { x: b.y - a.y, y: a.x - b.x });
  if (!normal) return null;
  const at = (length: number) => ({ x: a.x + normal.x * length, y: a.y + normal.y * length });
  return at(distanceOut(contour, place, at(1)) > 0 ? distance : -distance);
}
