import type { PlanPoint } from '../../../shared/cad/plan';
import { pointDistance } from '../../../shared/geometry/rings';
import { type TypedKind, valueIn } from '../../kit/text/typedNumber';

/**
 * Parses a value typed while drawing. Lengths must be positive, and a value that ends with a decimal point is
 * incomplete.
 */
export function typedValue(kind: TypedKind, typed: string): number | null {
  const value = /(?<!\d)[.,]|[.,](?!\d)/.test(typed) ? null : valueIn(kind, typed);
  return value !== null && (kind === 'length' ? value > 0 : value !== 0) ? value : null;
}

/**
 * Whether a key is part of a typed value. After the first digit, all signs are, because "3000;45" without its
 * semicolon would be 300 m. So are the letters of units and "x"; all others are shortcuts of the tool.
 */
export function isValueKey(kind: TypedKind, key: string, isTyping: boolean): boolean {
  if (/^[\d.,]$/.test(key) || (key === '-' && kind === 'angle')) return true;
  return isTyping && /^(?:\P{L}|[mcftinx])$/iu.test(key);
}

/** Returns the point at a distance from `from` in the direction of `to`, or null if the points coincide. */
export function pointTowards(from: PlanPoint, to: PlanPoint, metres: number): PlanPoint | null {
  const length = pointDistance(from, to);
  if (length <= 1e-6) return null;
  const along = (a: number, b: number) => a + ((b - a) / length) * metres;
  return { x: along(from.x, to.x), y: along(from.y, to.y) };
}
