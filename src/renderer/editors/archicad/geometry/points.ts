import type { PlanPoint } from '../../../../shared/cad/plan';
import { roundTo } from '../../../../shared/geometry/roundTo';
import { isRecord } from '../../../../shared/isRecord';

/** Rounds to a billionth of a metre. Applied to every coordinate and length that is sent to Archicad. */
export function roundCoord(value: number): number {
  return roundTo(value, 9);
}

export function roundPoint({ x, y }: PlanPoint): PlanPoint {
  return { x: roundCoord(x), y: roundCoord(y) };
}

export const dot = (a: PlanPoint, b: PlanPoint): number => a.x * b.x + a.y * b.y;

export const minus = (a: PlanPoint, b: PlanPoint): PlanPoint => ({ x: a.x - b.x, y: a.y - b.y });

export function rotatePoint({ x, y }: PlanPoint, origin: PlanPoint, angle: number): PlanPoint {
  const dx = x - origin.x;
  const dy = y - origin.y;
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  return { x: origin.x + dx * cos - dy * sin, y: origin.y + dx * sin + dy * cos };
}

/** Mirrors a point over the line through `a` and `b`. Returns the point itself if they coincide. */
export function mirrorPoint(point: PlanPoint, a: PlanPoint, b: PlanPoint): PlanPoint {
  const dx = b.x - a.x;
  const dy = b.y - a.y;
  const squared = dx * dx + dy * dy;
  if (squared < 1e-12) return point;
  const along = ((point.x - a.x) * dx + (point.y - a.y) * dy) / squared;
  return { x: 2 * (a.x + dx * along) - point.x, y: 2 * (a.y + dy * along) - point.y };
}

/** Rounds an angle to steps of 15° if `snap` is true. */
export function snapAngle(angle: number, snap: boolean): number {
  const step = Math.PI / 12;
  return snap ? Math.round(angle / step) * step : angle;
}

export function unitVector({ x, y }: PlanPoint): PlanPoint | null {
  const length = Math.hypot(x, y);
  return length <= 1e-12 ? null : { x: x / length, y: y / length };
}

/** Returns the length of a straight segment or, with `arcAngle`, of the arc between the points. */
export function segmentLength(a: PlanPoint, b: PlanPoint, arcAngle = 0): number {
  const chord = Math.hypot(b.x - a.x, b.y - a.y);
  const half = Math.abs(arcAngle) / 2;
  return half > 1e-9 ? (half * chord) / Math.sin(half) : chord;
}

/** Reads a point from a response. Returns undefined for anything else. */
export function pointValue(value: unknown): PlanPoint | undefined {
  const { x, y } = isRecord(value) ? value : {};
  return typeof x === 'number' && typeof y === 'number' ? { x, y } : undefined;
}
