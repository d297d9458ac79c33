import type { PlanView, ScreenPoint } from '../planTypes';
import { panned, zoomedAbout } from './viewport';

/** Distance in pixels by which an arrow key pans. */
const STEP = 48;
const STEPS: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [STEP, 0],
  ArrowRight: [-STEP, 0],
  ArrowUp: [0, STEP],
  ArrowDown: [0, -STEP],
};
const FACTORS: Readonly<Record<string, number>> = { '+': 1.2, '=': 1.2, '-': 1 / 1.2 };

/** Returns the view after a key that pans or zooms, or null for other keys. */
export function viewAfterKey(
  view: PlanView,
  key: string,
  middle: ScreenPoint,
  canZoom: boolean,
): PlanView | null {
  const step = STEPS[key];
  if (step) return panned(view, ...step);
  const factor = canZoom ? FACTORS[key] : undefined;
  return factor === undefined ? null : zoomedAbout(view, middle, factor);
}
