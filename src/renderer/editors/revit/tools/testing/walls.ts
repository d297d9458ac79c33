import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { planWall } from '../../../../plans/testing/planOf';

/** Returns a wall that is 20 cm thick and centred on its line. */
export const straightWall = (id: string, a: PlanPoint, b: PlanPoint): PlanElement =>
  planWall(id, a, b, { width: 0.2 });
