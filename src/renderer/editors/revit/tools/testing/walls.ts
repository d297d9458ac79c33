import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { planWall } from '../../../../plans/testing/planOf';

/** 20 cm thick, with its line in the middle. */
export const straightWall = (id: string, a: PlanPoint, b: PlanPoint): PlanElement =>
  planWall(id, a, b, { width: 0.2 });
