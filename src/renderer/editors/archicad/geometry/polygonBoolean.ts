import type { OutlineArc, PlanPoint, PlanRing } from '../../../../shared/cad/plan';
import { type Arc, arcFromChord, arcPoints } from '../../../../shared/geometry/arcs';
import { meetings, nearestOnArc, shareAlongArc } from '../../../../shared/geometry/curves';
import {
  pointDistance,
  pointInRing,
  pointSegmentDistance,
  signedArea,
} from '../../../../shared/geometry/rings';
import { polylineSegments, ringEdges, segmentArcAngle } from './contours';
import { minus, unitVector } from './points';
import { CLIP_STEP, properCrossing, ringTouchesItself } from './ringChecks';

/**
 * Operations that combine an outline with a drawn polygon, using the algorithm of Greiner and Hormann on two
 * linked rings.
 */

export type BooleanOp = 'union' | 'difference';

/** Distance in metres below which a point of the result counts as one of the original points. */
const SAME = 2e-4;
/**
 * Distance in metres by which the drawn ring is enlarged, so that edges that lie on each other cross
 * properly.
 */
const NUDGE = 2e-5;
const MIN_AREA = 1e-6;
const STRAIGHT = 1e-7;
const MAX_HOPS = 100_000;

interface ClipNode {
  readonly at: PlanPoint;
  /** Position along the edge; null for a corner. */
  readonly along: number | null;
  twin: ClipNode | null;
  entry: boolean;
  seen: boolean;
  next: ClipNode;
  prev: ClipNode;
}

function nodeAt(at: PlanPoint, along: number | null): ClipNode {
  const node = { at, along, twin: null, entry: false, seen: false };
  // The node forms a ring of its own until others are inserted.
  return Object.assign(node, { next: node, prev: node }) as ClipNode;
}

function insertBefore(node: ClipNode, next: ClipNode): void {
  [node.prev, node.next] = [next.prev, next];
  next.prev.next = node;
  next.prev = node;
}

function cornersOf(ring: PlanRing): readonly ClipNode[] {
  const nodes = ring.map((at) => nodeAt(at, null));
  const [first] = nodes;
  for (const node of nodes.slice(1)) if (first) insertBefore(node, first);
  return nodes;
}

/** Inserts a crossing after a corner, ordered by its position on the edge. */
function insertCrossing(corner: ClipNode, node: ClipNode): void {
  let next = corner.next;
  while (next.along !== null && next.along < (node.along ?? 0)) next = next.next;
  insertBefore(node, next);
}

function crossingsOf(start: ClipNode): readonly ClipNode[] {
  const found: ClipNode[] = [];
  let node = start;
  do {
    if (node.twin) found.push(node);
    node = node.next;
  } while (node !== start);
  return found;
}

/** Returns the union of `a` and `b`, or `a` without `b`. Returns null if their edges don't cross. */
function combineRings(a: PlanRing, b: PlanRing, op: BooleanOp): readonly PlanRing[] | null {
  const ofA = cornersOf(a);
  const ofB = cornersOf(b);
  const edgesB = ringEdges(b);
  for (const [i, edge] of ringEdges(a).entries()) {
    for (const [k, other] of edgesB.entries()) {
      const crossing = properCrossing(edge, other);
      const cornerA = ofA[i];
      const cornerB = ofB[k];
      if (!crossing || !cornerA || !cornerB) continue;
      const nodeA = nodeAt(crossing.at, crossing.t);
      const nodeB = nodeAt(crossing.at, crossing.u);
      [nodeA.twin, nodeB.twin] = [nodeB, nodeA];
      insertCrossing(cornerA, nodeA);
      insertCrossing(cornerB, nodeB);
    }
  }
  const startA = ofA[0];
  const startB = ofB[0];
  const crossings = startA ? crossingsOf(startA) : [];
  if (!startA || !startB || crossings.length === 0) return null;
  markEntries(crossings, !pointInRing(startA.at, b));
  markEntries(crossingsOf(startB), pointInRing(startB.at, a) !== (op === 'union'));
  return crossings.flatMap((start) => {
    const ring = start.seen ? [] : walk(start);
    return ring.length >= 3 ? [ring] : [];
  });
}

function markEntries(crossings: readonly ClipNode[], startsInside: boolean): void {
  let inside = startsInside;
  for (const node of crossings) {
    node.entry = !inside;
    inside = !inside;
  }
}

function walk(start: ClipNode): PlanPoint[] {
  const ring: PlanPoint[] = [];
  let node = start;
  for (let hop = 0; hop < MAX_HOPS; hop++) {
    node.seen = true;
    if (node.twin) node.twin.seen = true;
    const step = node.entry ? 'next' : 'prev';
    ring.push(node.at);
    for (node = node[step]; !node.twin; node = node[step]) ring.push(node.at);
    if (node.seen || node.twin.seen) break;
    node = node.twin;
  }
  return ring;
}

/** Enlarges a ring slightly by moving all edges outwards. The distance is limited at sharp corners. */
function nudgedOut(ring: PlanRing): PlanRing {
  const side = signedArea(ring) > 0 ? 1 : -1;
  const normal = (a: PlanPoint, b: PlanPoint) => {
    const length = (pointDistance(a, b) || 1) * side;
    return { x: (b.y - a.y) / length, y: -(b.x - a.x) / length };
  };
  return ring.map((point, at) => {
    const normalBefore = normal(ring.at(at - 1) ?? point, point);
    const normalAfter = normal(point, ring[(at + 1) % ring.length] ?? point);
    const by = NUDGE / Math.max(1 + normalBefore.x * normalAfter.x + normalBefore.y * normalAfter.y, 0.25);
    return {
      x: point.x + (normalBefore.x + normalAfter.x) * by,
      y: point.y + (normalBefore.y + normalAfter.y) * by,
    };
  });
}

interface CurvedRing {
  readonly pts: PlanRing;
  readonly arcs: readonly OutlineArc[];
}

/** A curved edge of the outline, and the points that replace it while rings are combined. */
interface CurvedEdge {
  readonly arc: Arc;
  readonly points: PlanRing;
}

/**
 * Adds a drawn ring to an outline or subtracts it. Returns null unless the outline changes and the result is
 * a single ring that doesn't touch itself. Curves that the drawn ring cuts keep their course.
 */
export function combineOutline({ pts, arcs }: CurvedRing, drawn: PlanRing, op: BooleanOp): CurvedRing | null {
  const curves: CurvedEdge[] = [];
  const prepared = ringEdges(pts).flatMap(([from, to], at) => {
    const arc = arcFromChord(from, to, segmentArcAngle(arcs, at));
    if (!arc) return [from];
    const inner = arcPoints(arc, CLIP_STEP).slice(1, -1);
    curves.push({ arc, points: [from, ...inner, to] });
    return [from, ...inner];
  });
  const inputs = [...pts, ...drawn];
  const isInput = (point: PlanPoint) => inputs.some(({ x, y }) => x === point.x && y === point.y);
  const rings = combineRings(prepared, nudgedOut(drawn), op)
    ?.map((ring) =>
      cleanRing(
        ring.map((point) => backFromNudge(point, inputs, drawn)),
        isInput,
      ),
    )
    .filter((ring) => ring.length >= 3 && Math.abs(signedArea(ring)) > MIN_AREA);
  const [ring, ...more] = rings ?? [];
  if (!ring || more.length > 0 || ringTouchesItself(ring)) return null;
  if (Math.abs(Math.abs(signedArea(ring)) - Math.abs(signedArea(prepared))) < MIN_AREA) return null;
  return withCurves(ring, curves, drawn, isInput);
}

/** Joins the pieces of curves to arcs again. Nodes of the outline and of the drawn ring remain. */
function withCurves(
  ring: PlanRing,
  curves: readonly CurvedEdge[],
  drawn: PlanRing,
  isInput: (point: PlanPoint) => boolean,
): CurvedRing {
  const curveOfEdge = ringEdges(ring).map(
    ([a, b]) => curves.find(({ points }) => [a, middle(a, b), b].every((at) => isOnLine(at, points))) ?? null,
  );
  const nodes = ring.flatMap((point, at) => {
    const curve = curveOfEdge[at] ?? null;
    const before = curveOfEdge.at(at - 1) ?? null;
    if (isInput(point)) return [{ point, curve }];
    if (curve && curve === before) return [];
    const cut = curve ?? before;
    return [{ point: cut ? cutOfCurve(point, cut.arc, drawn) : point, curve }];
  });
  const made = nodes.flatMap(({ point, curve }, at): OutlineArc[] => {
    const next = nodes[(at + 1) % nodes.length];
    if (!curve || !next) return [];
    const share = shareAlongArc(curve.arc, next.point) - shareAlongArc(curve.arc, point);
    return [{ b: at, e: at + 1, angle: curve.arc.sweep * share }];
  });
  return { pts: nodes.map(({ point }) => point), arcs: made };
}

const middle = (a: PlanPoint, b: PlanPoint) => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });

const isOnLine = (point: PlanPoint, line: PlanRing) =>
  polylineSegments(line).some(([a, b]) => pointSegmentDistance(point, a, b) <= 2 * SAME);

/** Returns the point where the drawn ring cuts an arc, near its intersection with the segments of the arc. */
function cutOfCurve(point: PlanPoint, arc: Arc, drawn: PlanRing): PlanPoint {
  const circle = { line: false, c: arc.c, r: arc.r } as const;
  const cuts = ringEdges(drawn).flatMap(([a, b]) => {
    const d = unitVector(minus(b, a));
    if (!d || pointSegmentDistance(point, a, b) > SAME) return [];
    return meetings({ line: true, p: a, d }, circle);
  });
  const [nearest] = cuts.toSorted((a, b) => pointDistance(a, point) - pointDistance(b, point));
  return nearest ?? nearestOnArc(arc, point);
}

function backFromNudge(point: PlanPoint, inputs: PlanRing, drawn: PlanRing): PlanPoint {
  const input = inputs.find((known) => pointDistance(known, point) <= SAME);
  if (input) return input;
  let place = point;
  for (const [a, b] of ringEdges(drawn)) {
    const dx = b.x - a.x;
    const dy = b.y - a.y;
    const squared = dx * dx + dy * dy || 1;
    const share = Math.min(1, Math.max(0, ((place.x - a.x) * dx + (place.y - a.y) * dy) / squared));
    const foot = { x: a.x + dx * share, y: a.y + dy * share };
    if (pointDistance(foot, place) <= SAME) place = foot;
  }
  return place;
}

/** Removes duplicate points, and new points on straight lines. */
function cleanRing(ring: PlanRing, isInput: (point: PlanPoint) => boolean): PlanRing {
  const distinct: PlanPoint[] = [];
  for (const point of ring) {
    const last = distinct.at(-1);
    if (!last || pointDistance(last, point) > SAME) distinct.push(point);
  }
  const first = distinct[0];
  const last = distinct.at(-1);
  if (distinct.length > 1 && first && last && pointDistance(first, last) <= SAME) distinct.pop();
  return distinct.filter((point, at) => {
    const before = distinct.at(at - 1) ?? point;
    const next = distinct[(at + 1) % distinct.length] ?? point;
    const cross = (point.x - before.x) * (next.y - before.y) - (point.y - before.y) * (next.x - before.x);
    return isInput(point) || Math.abs(cross) > STRAIGHT;
  });
}
