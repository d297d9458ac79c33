import type { PlanPoint } from '../cad/plan';
import { type Arc, normalizedAngle } from './arcs';
import { pointDistance } from './rings';

/** An infinite line through `p` in the direction of the unit vector `d`, or a circle. */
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

const TURN = 2 * Math.PI;

/**
 * Returns the position of a point's direction along an arc, from 0 at its start to 1 at its end. Directions
 * that the arc doesn't pass are above 1.
 */
export function shareAlongArc({ c, a0, sweep }: Arc, point: PlanPoint): number {
  const turned = normalizedAngle((Math.atan2(point.y - c.y, point.x - c.x) - a0) * Math.sign(sweep));
  // Rounding can place the start of an arc just before itself.
  return (TURN - turned < 1e-9 ? 0 : turned) / Math.abs(sweep);
}

/** Returns the point of an arc that is nearest to another point. */
export function nearestOnArc(arc: Arc, point: PlanPoint): PlanPoint {
  const { c, r, a0, sweep } = arc;
  const at = (angle: number) => ({ x: c.x + r * Math.cos(angle), y: c.y + r * Math.sin(angle) });
  if (shareAlongArc(arc, point) <= 1) return at(Math.atan2(point.y - c.y, point.x - c.x));
  const start = at(a0);
  const end = at(a0 + sweep);
  return pointDistance(point, start) <= pointDistance(point, end) ? start : end;
}
