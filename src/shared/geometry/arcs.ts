import type { OutlineArc, PlanPoint, PlanRing } from '../cad/plan';
import { pointDistance } from './rings';

/** Part of a circle that starts at the angle `a0`. A positive sweep runs counter-clockwise. */
export interface Arc {
  readonly c: PlanPoint;
  readonly r: number;
  readonly a0: number;
  readonly sweep: number;
}

const TURN = 2 * Math.PI;
const MIN_CHORD = 1e-9;
const FINE_STEP = Math.PI / 24;

export function pointOnCircle(centre: PlanPoint, radius: number, angle: number): PlanPoint {
  return { x: centre.x + radius * Math.cos(angle), y: centre.y + radius * Math.sin(angle) };
}

/** Returns the same direction as an angle from 0 up to, but not including, a full turn. */
export function normalizedAngle(angle: number): number {
  return ((angle % TURN) + TURN) % TURN;
}

/**
 * Returns the end angle of an arc, increased by a full turn if necessary, so that it isn't below the start
 * angle. Arcs that cross angle 0 are stored with a smaller end angle.
 */
export function arcEndAfter(begin: number, end: number): number {
  return end < begin ? begin + normalizedAngle(end - begin) : end;
}

function angleFrom(centre: PlanPoint, point: PlanPoint): number {
  return Math.atan2(point.y - centre.y, point.x - centre.x);
}

/**
 * Returns the arc from p to q with the given sweep. Returns null if p and q coincide, or if the sweep is zero
 * or at least a full turn.
 */
export function arcFromChord(p: PlanPoint, q: PlanPoint, angle: number): Arc | null {
  const chord = pointDistance(p, q);
  if (!(chord >= MIN_CHORD && Math.abs(angle) >= 1e-9 && Math.abs(angle) < TURN)) return null;
  // Distance of the centre to the left of the chord, as a multiple of the chord's length.
  const aside = 0.5 / Math.tan(angle / 2);
  const c = {
    x: (p.x + q.x) / 2 - (q.y - p.y) * aside,
    y: (p.y + q.y) / 2 + (q.x - p.x) * aside,
  };
  return { c, r: chord / (2 * Math.abs(Math.sin(angle / 2))), a0: angleFrom(c, p), sweep: angle };
}

/** Returns the arc from a through b to c, or null if the points are on one line. */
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

/**
 * Returns the arc that leaves p in the direction of the unit tangent and ends at q. Returns null if q is
 * straight ahead or behind.
 */
export function tangentArc(p: PlanPoint, tangent: PlanPoint, q: PlanPoint): Arc | null {
  const dx = q.x - p.x;
  const dy = q.y - p.y;
  const turn = Math.atan2(tangent.x * dy - tangent.y * dx, tangent.x * dx + tangent.y * dy);
  if (Math.abs(turn) < 1e-6 || Math.PI - Math.abs(turn) < 1e-6) return null;
  return arcFromChord(p, q, 2 * turn);
}

/**
 * Returns the arc around the centre from one point to the direction of another. Of the possible sweeps it
 * takes the one closest to `preferred`, so that an arc can be dragged beyond a half turn.
 */
export function arcThroughSweep(centre: PlanPoint, from: PlanPoint, to: PlanPoint, preferred = 0): Arc {
  const a0 = angleFrom(centre, from);
  const turned = normalizedAngle(angleFrom(centre, to) - a0);
  let sweep = turned > Math.PI ? turned - TURN : turned;
  for (const other of [sweep - TURN, sweep + TURN]) {
    if (Math.abs(other) < TURN && Math.abs(other - preferred) < Math.abs(sweep - preferred)) sweep = other;
  }
  return { c: centre, r: pointDistance(centre, from), a0, sweep };
}

/** Returns the direction of an arc at its end, as a unit vector. */
export function arcEndTangent({ a0, sweep }: Arc): PlanPoint {
  const sense = Math.sign(sweep) || 1;
  return { x: -Math.sin(a0 + sweep) * sense, y: Math.cos(a0 + sweep) * sense };
}

/** Converts an arc to the form that walls and outlines use. */
export function arcToPolyArc({ c, r, a0, sweep }: Arc): { p: PlanPoint; q: PlanPoint; arcAngle: number } {
  return { p: pointOnCircle(c, r, a0), q: pointOnCircle(c, r, a0 + sweep), arcAngle: sweep };
}

/**
 * Converts an arc to the form that arc elements use: counter-clockwise, with both angles between 0 and a full
 * turn.
 */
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

/** Converts an arc to the form that previews use. */
export function arcToPrimitive({ c, r, a0, sweep }: Arc): {
  kind: 'arc';
  center: PlanPoint;
  r: number;
  start: number;
  end: number;
} {
  return { kind: 'arc', center: c, r, start: Math.min(a0, a0 + sweep), end: Math.max(a0, a0 + sweep) };
}

/**
 * Returns the curved segments of a line. `angles` has one entry for each segment, which is 0 if the segment
 * is straight.
 */
export function arcSegmentsOf(
  angles: readonly number[],
): { begIndex: number; endIndex: number; arcAngle: number }[] {
  return angles.flatMap((arcAngle, index) =>
    arcAngle ? [{ begIndex: index, endIndex: index + 1, arcAngle }] : [],
  );
}

/** Returns points along an arc, including its exact start and end. */
export function arcPoints(arc: Arc, maxStep = FINE_STEP): PlanPoint[] {
  const { c, r, a0, sweep } = arc;
  const inner = innerPoints(arc, stepCount(sweep, maxStep, 1));
  return [pointOnCircle(c, r, a0), ...inner, pointOnCircle(c, r, a0 + sweep)];
}

function innerPoints({ c, r, a0, sweep }: Arc, steps: number): PlanPoint[] {
  return Array.from({ length: steps - 1 }, (_, index) =>
    pointOnCircle(c, r, a0 + (sweep * (index + 1)) / steps),
  );
}

function stepCount(sweep: number, maxStep: number, least: number): number {
  // The tolerance absorbs rounding errors: a quarter turn divided by a twelfth of it is slightly more than
  // 12.
  return Math.max(least, Math.ceil(Math.abs(sweep) / maxStep - 1e-9));
}

/**
 * Returns the points of a line with its curved segments sampled. `angles` has one entry for each segment,
 * which is 0 or undefined if the segment is straight. A closed line ends at its first point.
 */
export function polylineWithArcs(
  points: readonly PlanPoint[],
  angles: readonly (number | undefined)[],
  closed: boolean,
): PlanPoint[] {
  const line: PlanPoint[] = [];
  for (let index = 0; index < (closed ? points.length : points.length - 1); index++) {
    const from = points[index];
    const to = points[(index + 1) % points.length];
    if (!from || !to) continue;
    const arc = arcFromChord(from, to, angles[index] ?? 0);
    if (index === 0) line.push(from);
    if (arc) line.push(...innerPoints(arc, stepCount(arc.sweep, FINE_STEP, 1)));
    line.push(to);
  }
  return line;
}

/**
 * Returns the outline of a curved wall in plan, ending at its first point. `left` and `right` are measured
 * looking from a to b.
 */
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

/** Returns the points of an outline with its curved edges sampled. */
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
    // The last edge of a closed outline can be stored with the first point as its end, or with the index
    // after the last point.
    if (e === b + 1 || (closed && b === last && e === 0)) angleAt.set(b, angle);
  }
  return points.flatMap((point, index) => {
    const next = index < last ? points[index + 1] : closed ? points[0] : undefined;
    const arc = next && arcFromChord(point, next, angleAt.get(index) ?? 0);
    return arc ? [point, ...innerPoints(arc, stepCount(arc.sweep, maxStep, 4))] : [point];
  });
}

/**
 * Returns points along part of an ellipse. `ratio` is the first radius divided by the second, and `rotation`
 * turns the whole ellipse. The sweep is limited to one turn, because damaged files can contain arbitrarily
 * large angles.
 */
export function ellipseArcPoints(
  origin: PlanPoint,
  radius: number,
  ratio: number,
  rotation: number,
  start: number,
  end: number,
  maxStep = Math.PI / 16,
): PlanPoint[] {
  const sweep = Math.max(-2 * Math.PI, Math.min(2 * Math.PI, end - start));
  const steps = stepCount(sweep, maxStep, 4);
  const cos = Math.cos(rotation);
  const sin = Math.sin(rotation);
  return Array.from({ length: steps + 1 }, (_, index) => {
    const angle = start + (sweep * index) / steps;
    const x = radius * Math.cos(angle);
    const y = (radius / (ratio || 1)) * Math.sin(angle);
    return { x: origin.x + x * cos - y * sin, y: origin.y + x * sin + y * cos };
  });
}

/**
 * Returns the unit vector to the left of a segment, looking from a to b, or a zero vector if the segment has
 * no length.
 */
export function segmentNormal(a: PlanPoint, b: PlanPoint): PlanPoint {
  const length = pointDistance(a, b) || 1;
  return { x: -(b.y - a.y) / length, y: (b.x - a.x) / length };
}

/** Returns a rectangle of the given width around a segment. */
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

/** Returns the areas in which a line can be clicked: one band along each segment. */
export function strokeBands(points: readonly PlanPoint[], halfWidth: number): PlanPoint[][] {
  const bands: PlanPoint[][] = [];
  let a = points[0];
  for (const b of points) {
    if (a && pointDistance(a, b) > MIN_CHORD) bands.push(segmentBand(a, b, 2 * halfWidth));
    a = b;
  }
  return bands;
}
