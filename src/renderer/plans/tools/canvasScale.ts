import type { PlanView } from '../planTypes';

/** Pixels a metre; an ordinary scale while there is no canvas. */
export const canvasScale = (canvas: { view(): PlanView } | null): number => canvas?.view().scale ?? 20;
