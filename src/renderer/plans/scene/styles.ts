import type { PlanElement, Rgb } from '../../../shared/cad/plan';
import type { PlanStyleMaps } from '../planTypes';

export const BLACK: Rgb = [0, 0, 0];
export const GREY: Rgb = [0.45, 0.45, 0.45];
export const LIGHT_GREY: Rgb = [0.72, 0.72, 0.72];
export const WHITE: Rgb = [1, 1, 1];

/** Dash pattern in plan metres for elements above the cutting plane. */
export const OVERHEAD_DASH = [0.3, 0.15] as const;

/** The colour, weight and dashes of a line. */
export interface StrokeStyle {
  readonly color: Rgb;
  /** Pen weight in millimetres. */
  readonly weight: number;
  readonly dash?: readonly number[] | undefined;
}

export function contourOf({ pens }: PlanElement, maps: PlanStyleMaps): StrokeStyle {
  return { color: maps.penColor(pens?.contour), weight: maps.penWeight(pens?.contour) };
}
