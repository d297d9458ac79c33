import type { PlanPoint } from '../../../../shared/cad/plan';
import { isRecord } from '../../../../shared/isRecord';

export function pointValue(value: unknown): PlanPoint | undefined {
  const { x, y } = isRecord(value) ? value : {};
  return typeof x === 'number' && typeof y === 'number' ? { x, y } : undefined;
}
