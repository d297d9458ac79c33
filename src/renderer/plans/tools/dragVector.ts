import type { PlanPoint } from '../../../shared/cad/plan';

/** Returns the vector of a drag. With `orthogonal`, only its larger component is kept. */
export function dragVector(from: PlanPoint, to: PlanPoint, orthogonal: boolean): PlanPoint {
  const x = to.x - from.x;
  const y = to.y - from.y;
  if (!orthogonal) return { x, y };
  return Math.abs(x) >= Math.abs(y) ? { x, y: 0 } : { x: 0, y };
}
