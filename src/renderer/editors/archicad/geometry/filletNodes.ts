import type { OutlineArc, PlanPoint, PlanRing } from '../../../../shared/cad/plan';
import { pointDistance } from '../../../../shared/geometry/rings';
import { segmentArcAngle } from './contours';
import { roundCoord, roundPoint } from './points';

const MIN_TURN = 1e-6;
/** Minimum length in metres that must remain between two rounded corners. */
const MIN_REMAINING_LENGTH = 1e-6;

export interface Fillet {
  readonly mode: 'fillet' | 'chamfer';
  /** For a chamfer, the distance along the edge before the corner. */
  readonly radius: number;
  readonly distance2?: number;
}

interface Corner {
  readonly before: number;
  readonly after: number;
  /** 0 for a chamfer. */
  readonly angle: number;
}

/**
 * Rounds or chamfers corners of an outline. Corners next to curved edges and on straight runs stay unchanged.
 * Returns a text with the reason if nothing can be changed.
 */
export function filletNodes(
  points: PlanRing,
  arcs: readonly OutlineArc[],
  nodes: readonly number[],
  fillet: Fillet,
): { readonly pts: PlanRing; readonly arcs: readonly OutlineArc[] } | string {
  const count = points.length;
  const corners = new Map<number, Corner>();
  for (const node of nodes) {
    const corner = cornerAt(points, arcs, node, fillet);
    if (corner) corners.set(node, corner);
  }
  if (corners.size === 0) return 'Fillet needs two straight edges at the node.';

  const towards = (from: PlanPoint, to: PlanPoint, distance: number): PlanPoint => {
    const share = distance / (pointDistance(from, to) || 1);
    return roundPoint({ x: from.x + (to.x - from.x) * share, y: from.y + (to.y - from.y) * share });
  };
  const pts: PlanPoint[] = [];
  const made: OutlineArc[] = [];
  for (const [index, point] of points.entries()) {
    const before = points.at(index - 1) ?? point;
    const next = points[(index + 1) % count] ?? point;
    const corner = corners.get(index);
    const taken = (corner?.after ?? 0) + (corners.get((index + 1) % count)?.before ?? 0);
    if (taken > 0 && taken >= pointDistance(point, next) - MIN_REMAINING_LENGTH) {
      return 'The radius does not fit these edges.';
    }
    if (corner) {
      pts.push(towards(point, before, corner.before));
      if (corner.angle !== 0) made.push({ b: pts.length - 1, e: pts.length, angle: corner.angle });
      pts.push(towards(point, next, corner.after));
    } else pts.push(point);
    const angle = segmentArcAngle(arcs, index);
    if (angle !== 0) made.push({ b: pts.length - 1, e: pts.length, angle });
  }
  return { pts, arcs: made };
}

function cornerAt(
  points: PlanRing,
  arcs: readonly OutlineArc[],
  node: number,
  { mode, radius, distance2 = radius }: Fillet,
): Corner | null {
  const count = points.length;
  const before = points.at(node - 1);
  const at = points[node];
  const next = points[(node + 1) % count];
  const isCurved = [(node + count - 1) % count, node].some((edge) => segmentArcAngle(arcs, edge) !== 0);
  if (!before || !at || !next || isCurved) return null;
  const ax = at.x - before.x;
  const ay = at.y - before.y;
  const bx = next.x - at.x;
  const by = next.y - at.y;
  const turn = Math.atan2(ax * by - ay * bx, ax * bx + ay * by);
  const inner = Math.PI - Math.abs(turn);
  if (Math.abs(turn) < MIN_TURN || inner < MIN_TURN) return null;
  if (mode === 'chamfer') return { before: radius, after: distance2, angle: 0 };
  const setBack = radius / Math.tan(inner / 2);
  return { before: setBack, after: setBack, angle: roundCoord(turn) };
}
