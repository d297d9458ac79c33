/** The one way in which coordinates and lengths are rounded. Never answers −0, by which an angle would turn around. */
export function roundTo(value: number, decimals: number): number {
  const factor = 10 ** decimals;
  return Math.round(value * factor) / factor + 0;
}
