/** The film's clock: picture and music both go by it. */
export const DURATION = 38.5;
export const BEAT = 0.67;
/** Here the mark's leg lands; every bar is counted back from it. */
export const LANDING = 36.85;

/** The time of a bar's first beat, and of those after it; bar 13 begins with the landing. */
export const bar = (number: number, beat = 0) => LANDING + (4 * (number - 13) + beat) * BEAT;

/** From 0 to 1 between the two times. */
export function smooth(from: number, to: number, time: number): number {
  const part = Math.min(1, Math.max(0, (time - from) / (to - from)));
  return part * part * (3 - 2 * part);
}
