import type { PlanElement, Rgb } from '../../../shared/cad/plan';
import type { PlanStyleMaps } from '../planTypes';

export const BLACK: Rgb = [0, 0, 0];
export const GREY: Rgb = [0.45, 0.45, 0.45];
export const LIGHT_GREY: Rgb = [0.72, 0.72, 0.72];
export const WHITE: Rgb = [1, 1, 1];

/** What lies above the cut is dashed. In plan metres. */
export const OVERHEAD_DASH = [0.3, 0.15] as const;

/** A pen as drawables take it. */
export interface StrokeStyle {
  readonly color: Rgb;
  /** In millimetres. */
  readonly weight: number;
  readonly dash?: readonly number[] | undefined;
}

export function contourOf({ pens }: PlanElement, maps: PlanStyleMaps): StrokeStyle {
  return { color: maps.penColor(pens?.contour), weight: maps.penWeight(pens?.contour) };
}
