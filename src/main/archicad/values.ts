import type { OutlineArc, PlanPoint, PlanRing } from '../../shared/cad/plan';
import { roundTo } from '../../shared/geometry/roundTo';
import { isRecord } from '../../shared/isRecord';
import { itemsOf, numberOr, recordsOf } from '../../shared/read';

/** Returns the only list in a response. Each command uses another name for it. */
export const listIn = (answer: Readonly<Record<string, unknown>>): readonly unknown[] =>
  itemsOf(Object.values(answer).find(Array.isArray));

export function pointOf(value: unknown, decimals = 4): PlanPoint | null {
  if (!isRecord(value)) return null;
  const x = numberOr(value.x, null);
  const y = numberOr(value.y, null);
  return x === null || y === null ? null : { x: roundTo(x, decimals), y: roundTo(y, decimals) };
}

/**
 * Returns the valid points of a list. No intermediate list is created, because a large plan has a million
 * points.
 */
export function ringOf(list: unknown): PlanRing {
  const ring: PlanPoint[] = [];
  for (const value of itemsOf(list)) {
    const point = pointOf(value);
    if (point) ring.push(point);
  }
  return ring;
}

/** Returns undefined if there are no arcs, so that the field is left out. */
export function arcsOf(list: unknown): readonly OutlineArc[] | undefined {
  const arcs = recordsOf(list).flatMap(({ begIndex, endIndex, arcAngle }) => {
    const b = numberOr(begIndex, null);
    const e = numberOr(endIndex, null);
    const angle = numberOr(arcAngle, null);
    return b === null || e === null || angle === null ? [] : [{ b, e, angle }];
  });
  return arcs.length > 0 ? arcs : undefined;
}
