import type { PlanPoint } from '../../../shared/cad/plan';

/** With `orthogonal`, only the larger part stays. */
export function dragVector(from: PlanPoint, to: PlanPoint, orthogonal: boolean): PlanPoint {
  const x = to.x - from.x;
  const y = to.y - from.y;
  if (!orthogonal) return { x, y };
  return Math.abs(x) >= Math.abs(y) ? { x, y: 0 } : { x: 0, y };
}
