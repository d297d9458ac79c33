/** Timing of the film in seconds, shared by the picture and the music. */
export const DURATION = 38.5;
export const BEAT = 0.67;
/** Time at which the leg of the logo's mark lands. All bars are counted backwards from here. */
export const LANDING = 36.85;

/** Returns the time of a beat in a bar. Bar 13 begins with the landing. */
export const bar = (number: number, beat = 0) => LANDING + (4 * (number - 13) + beat) * BEAT;

/** Returns a smooth transition from 0 to 1 between the two times. */
export function smooth(from: number, to: number, time: number): number {
  const part = Math.min(1, Math.max(0, (time - from) / (to - from)));
  return part * part * (3 - 2 * part);
}
