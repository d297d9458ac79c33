import type { PlanPoint } from '../../../shared/cad/plan';
import { pointDistance } from '../../../shared/geometry/rings';
import { type TypedKind, valueIn } from '../../kit/typedNumber';

/** Reads what is typed for a drawing. A length has no sign there, and one that ends in a point isn't complete. */
export function typedValue(kind: TypedKind, typed: string): number | null {
  const value = /(?<!\d)[.,]|[.,](?!\d)/.test(typed) ? null : valueIn(kind, typed);
  return value !== null && (kind === 'length' ? value > 0 : value !== 0) ? value : null;
}

/** Whether a key belongs to a typed value. Letters do only once it has begun: before, they are the tool's. */
export function isValueKey(kind: TypedKind, key: string, isTyping: boolean): boolean {
  if (/^[\d.,]$/.test(key) || (key === '-' && kind === 'angle')) return true;
  return isTyping && /^[-'"/°mcftin ]$/i.test(key);
}

/** Returns the point at a distance from another, in the direction of a third; null if that gives no direction. */
export function pointTowards(from: PlanPoint, to: PlanPoint, metres: number): PlanPoint | null {
  const length = pointDistance(from, to);
  if (length <= 1e-6) return null;
  const along = (a: number, b: number) => a + ((b - a) / length) * metres;
  return { x: along(from.x, to.x), y: along(from.y, to.y) };
}

/** Whole millimetres, without their unit. */
export function formatMillimetres(metres: number): string {
  return String(Math.round(metres * 1000));
}
