import type { PlanElement, PlanPoint } from '../../../../../shared/cad/plan';
import { planElement } from '../../../../plans/testing/planOf';

/** 20 cm thick, with its line in the middle. */
export const straightWall = (id: string, a: PlanPoint, b: PlanPoint): PlanElement =>
  planElement('Wall', id, { wall: { a, b, z: 0, width: 0.2, left: 0.1, right: 0.1, flipped: false } });
