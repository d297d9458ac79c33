import type { Stop } from '../../../../shared/lifecycle';

const STEP_MS = 16;

/** Changes the volume linearly. Returns a function that stops the change. */
export function rampVolume(element: { volume: number }, target: number, ms: number): Stop {
  const from = element.volume;
  const begun = performance.now();
  const timer = setInterval(() => {
    const part = Math.min(1, (performance.now() - begun) / ms);
    // Rounding errors may exceed the range from 0 to 1, and the element throws for such a volume.
    element.volume = Math.min(1, Math.max(0, from + (target - from) * part));
    if (part === 1) clearInterval(timer);
  }, STEP_MS);
  return () => clearInterval(timer);
}
