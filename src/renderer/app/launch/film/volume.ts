import type { Stop } from '../../../../shared/lifecycle';

const STEP_MS = 16;

/** Turns the sound evenly up or down. */
export function rampVolume(element: { volume: number }, target: number, ms: number): Stop {
  const from = element.volume;
  const begun = performance.now();
  const timer = setInterval(() => {
    const part = Math.min(1, (performance.now() - begun) / ms);
    // Rounding may lead past the bounds, which the element refuses with an error.
    element.volume = Math.min(1, Math.max(0, from + (target - from) * part));
    if (part === 1) clearInterval(timer);
  }, STEP_MS);
  return () => clearInterval(timer);
}
