import type { PlanPointer } from '../planTypes';

/**
 * Returns a press of the main button. `scale` is in pixels per metre, and the plan's origin is in the corner of the
 * screen.
 */
export function planPointer(
  x: number,
  y: number,
  scale: number,
  changes: Partial<PlanPointer> = {},
): PlanPointer {
  return {
    plan: { x, y },
    screen: { x: x * scale, y: -y * scale },
    button: 0,
    buttons: 1,
    shift: false,
    ctrl: false,
    alt: false,
    hit: null,
    time: 0,
    ...changes,
  };
}
