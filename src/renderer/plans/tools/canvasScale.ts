import type { PlanView } from '../planTypes';

/** Returns the number of pixels per metre, or a typical value if there is no canvas. */
export const canvasScale = (canvas: { view(): PlanView } | null): number => canvas?.view().scale ?? 20;
