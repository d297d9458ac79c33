import type { OutlineArc, PlanPoint, PlanRing } from '../cad/plan';
import { pointDistance } from './rings';

/** A part of a circle, from the angle `a0` on. The sweep is positive counter-clockwise. */
export interface Arc {
  readonly c: PlanPoint;
  readonly r: number;
  readonly a0: number;
  readonly sweep: number;
}

const TURN = 2 * Math.PI;
const SHORTEST_CHORD = 1e-9;
const FINE_STEP = Math.PI / 24;

export function pointOnCircle(centre: PlanPoint, radius: number, angle: number): PlanPoint {
  return { x: centre.x + radius * Math.cos(angle), y: centre.y + radius * Math.sin(angle) };
}

/** From 0 up to a full turn. */
export function normalizedAngle(angle: number): number {
  return ((angle % TURN) + TURN) % TURN;
}

/** An arc that runs over angle 0 is stored with its end below its begin; this is the end to count up to. */
export function arcEndAfter(begin: number, end: number): number {
  return end < begin ? begin + normalizedAngle(end - begin) : end;
}

function angleFrom(centre: PlanPoint, point: PlanPoint): number {
  return Math.atan2(point.y - centre.y, point.x - centre.x);
}

/** From p to q with that sweep; null when the ends coincide, or the sweep is none or a full turn. */
export function arcFromChord(p: PlanPoint, q: PlanPoint, angle: number): Arc | null {
  const chord = pointDistance(p, q);
  if (!(chord >= SHORTEST_CHORD && Math.abs(angle) >= 1e-9 && Math.abs(angle) < TURN)) return null;
  // How far the centre lies to the left of the chord, in chords.
  const aside = 0.5 / Math.tan(angle / 2);
  const c = {
    x: (p.x + q.x) / 2 - (q.y - p.y) * aside,
    y: (p.y + q.y) / 2 + (q.x - p.x) * aside,
  };
  return { c, r: chord / (2 * Math.abs(Math.sin(angle / 2))), a0: angleFrom(c, p), sweep: angle };
}

/** From a through b to c; null when they lie on one line. */
export function circleThrough3(a: PlanPoint, b: PlanPoint, c: PlanPoint): Arc | null {
  const bx = b.x - a.x;
  const by = b.y - a.y;
  const cx = c.x - a.x;
  const cy = c.y - a.y;
  const cross = bx * cy - by * cx;
  if (!(Math.abs(cross) >= 1e-12)) return null;
  const bb = bx * bx + by * by;
  const cc = cx * cx + cy * cy;
  const centre = {
    x: a.x + (cy * bb - by * cc) / (2 * cross),
    y: a.y + (bx * cc - cx * bb) / (2 * cross),
  };
  const a0 = angleFrom(centre, a);
  const end = angleFrom(centre, c);
  const sweep = cross > 0 ? normalizedAngle(end - a0) : -normalizedAngle(a0 - end);
  return { c: centre, r: pointDistance(a, centre), a0, sweep };
}

/** Leaves p along the unit tangent and ends at q; null when q lies straight ahead or behind. */
export function tangentArc(p: PlanPoint, tangent: PlanPoint, q: PlanPoint): Arc | null {
  const dx = q.x - p.x;
  const dy = q.y - p.y;
  const turn = Math.atan2(tangent.x * dy - tangent.y * dx, tangent.x * dx + tangent.y * dy);
  if (Math.abs(turn) < 1e-6 || Math.PI - Math.abs(turn) < 1e-6) return null;
  return arcFromChord(p, q, 2 * turn);
}

/** Of the ways about the centre to a point, the one nearest the preferred sweep: so a drag can pass the half turn. */
export function arcThroughSweep(centre: PlanPoint, from: PlanPoint, to: PlanPoint, preferred = 0): Arc {
  const a0 = angleFrom(centre, from);
  const turned = normalizedAngle(angleFrom(centre, to) - a0);
  let sweep = turned > Math.PI ? turned - TURN : turned;
  for (const other of [sweep - TURN, sweep + TURN]) {
    if (Math.abs(other) < TURN && Math.abs(other - preferred) < Math.abs(sweep - preferred)) sweep = other;
  }
  return { c: centre, r: pointDistance(centre, from), a0, sweep };
}

/** A unit vector in the direction of travel. */
export function arcEndTangent({ a0, sweep }: Arc): PlanPoint {
  const sense = Math.sign(sweep) || 1;
  return { x: -Math.sin(a0 + sweep) * sense, y: Math.cos(a0 + sweep) * sense };
}

/** As walls and outlines are built from it. */
export function arcToPolyArc({ c, r, a0, sweep }: Arc): { p: PlanPoint; q: PlanPoint; arcAngle: number } {
  return { p: pointOnCircle(c, r, a0), q: pointOnCircle(c, r, a0 + sweep), arcAngle: sweep };
}

/** As an arc element is built from it: counter-clockwise, both angles within one turn. */
export function arcToCircleArc({ c, r, a0, sweep }: Arc): {
  origin: PlanPoint;
  radius: number;
  begAngle: number;
  endAngle: number;
} {
  const begin = Math.min(a0, a0 + sweep);
  return {
    origin: c,
    radius: r,
    begAngle: normalizedAngle(begin),
    endAngle: normalizedAngle(begin + Math.abs(sweep)),
  };
}

/** As previews draw it. */
export function arcToPrimitive({ c, r, a0, sweep }: Arc): {
  kind: 'arc';
  center: PlanPoint;
  r: number;
  start: number;
  end: number;
} {
  return { kind: 'arc', center: c, r, start: Math.min(a0, a0 + sweep), end: Math.max(a0, a0 + sweep) };
}

/** From an angle for each segment, 0 where it is straight. */
export function arcSegmentsOf(
  angles: readonly number[],
): { begIndex: number; endIndex: number; arcAngle: number }[] {
  return angles.flatMap((arcAngle, at) => (arcAngle ? [{ begIndex: at, endIndex: at + 1, arcAngle }] : []));
}

/** With exactly its first and last point. */
export function arcPoints(arc: Arc, maxStep = FINE_STEP): PlanPoint[] {
  const { c, r, a0, sweep } = arc;
  const inner = innerPoints(arc, stepCount(sweep, maxStep, 1));
  return [pointOnCircle(c, r, a0), ...inner, pointOnCircle(c, r, a0 + sweep)];
}

function innerPoints({ c, r, a0, sweep }: Arc, steps: number): PlanPoint[] {
  return Array.from({ length: steps - 1 }, (_, at) => pointOnCircle(c, r, a0 + (sweep * (at + 1)) / steps));
}

function stepCount(sweep: number, maxStep: number, least: number): number {
  // A quarter turn divided by its 12th part is a little more than 12.
  return Math.max(least, Math.ceil(Math.abs(sweep) / maxStep - 1e-9));
}

/** With an angle for each segment, 0 or absent where it is straight. A closed line ends at its first point. */
export function polylineWithArcs(
  points: readonly PlanPoint[],
  angles: readonly (number | undefined)[],
  closed: boolean,
): PlanPoint[] {
  const line: PlanPoint[] = [];
  for (let at = 0; at < (closed ? points.length : points.length - 1); at++) {
    const from = points[at];
    const to = points[(at + 1) % points.length];
    if (!from || !to) continue;
    const arc = arcFromChord(from, to, angles[at] ?? 0);
    if (at === 0) line.push(from);
    if (arc) line.push(...innerPoints(arc, stepCount(arc.sweep, FINE_STEP, 1)));
    line.push(to);
  }
  return line;
}

/** A curved wall seen from above, closed with its first point; left and right as seen from a to b. */
export function arcOffsetBand(
  a: PlanPoint,
  b: PlanPoint,
  angle: number,
  left: number,
  right: number,
): PlanPoint[] {
  const arc = arcFromChord(a, b, angle);
  if (!arc) return [];
  const inwards = Math.sign(angle);
  const side = (radius: number) => arcPoints({ ...arc, r: Math.max(0, radius) });
  const leftSide = side(arc.r - left * inwards);
  return [...leftSide, ...side(arc.r + right * inwards).reverse(), ...leftSide.slice(0, 1)];
}

/** The points of an outline with its curved edges sampled. */
export function expandArcs(
  points: PlanRing,
  arcs: readonly OutlineArc[] | null | undefined,
  closed: boolean,
  maxStep = FINE_STEP,
): PlanRing {
  if (!arcs?.length) return points;
  const last = points.length - 1;
  const angleAt = new Map<number, number>();
  for (const { b, e, angle } of arcs) {
    // A closed outline's last edge may be told to end at the first point or behind the last.
    if (e === b + 1 || (closed && b === last && e === 0)) angleAt.set(b, angle);
  }
  return points.flatMap((point, at) => {
    const next = at < last ? points[at + 1] : closed ? points[0] : undefined;
    const arc = next && arcFromChord(point, next, angleAt.get(at) ?? 0);
    return arc ? [point, ...innerPoints(arc, stepCount(arc.sweep, maxStep, 4))] : [point];
  });
}

/**
 * Returns points along a part of an ellipse. `ratio` is the first radius divided by the second; `rotation` turns
 * the whole ellipse. An angle from a damaged file may turn many times: more than one turn adds nothing.
 */
export function ellipseArcPoints(
  origin: PlanPoint,
  radius: number,
  ratio: number,
  rotation: number,
  start: number,
  end: number,
): PlanPoint[] {
  const sweep = Math.max(-2 * Math.PI, Math.min(2 * Math.PI, end - start));
  const steps = stepCount(sweep, Math.PI / 16, 4);
  const cos = Math.cos(rotation);
  const sin = Math.sin(rotation);
  return Array.from({ length: steps + 1 }, (_, at) => {
    const angle = start + (sweep * at) / steps;
    const x = radius * Math.cos(angle);
    const y = (radius / (ratio || 1)) * Math.sin(angle);
    return { x: origin.x + x * cos - y * sin, y: origin.y + x * sin + y * cos };
  });
}

/** The unit vector to the left of a segment, seen from its begin; none for a segment without length. */
export function segmentNormal(a: PlanPoint, b: PlanPoint): PlanPoint {
  const length = pointDistance(a, b) || 1;
  return { x: -(b.y - a.y) / length, y: (b.x - a.x) / length };
}

/** A rectangle along a segment. */
export function segmentBand(a: PlanPoint, b: PlanPoint, width: number): PlanPoint[] {
  const { x, y } = segmentNormal(a, b);
  const nx = (x * width) / 2;
  const ny = (y * width) / 2;
  return [
    { x: a.x + nx, y: a.y + ny },
    { x: b.x + nx, y: b.y + ny },
    { x: b.x - nx, y: b.y - ny },
    { x: a.x - nx, y: a.y - ny },
  ];
}

/** Where a line can be picked: a band along each of its segments. */
export function strokeBands(points: readonly PlanPoint[], halfWidth: number): PlanPoint[][] {
  const bands: PlanPoint[][] = [];
  let a = points[0];
  for (const b of points) {
    if (a && pointDistance(a, b) > SHORTEST_CHORD) bands.push(segmentBand(a, b, 2 * halfWidth));
    a = b;
  }
  return bands;
}
