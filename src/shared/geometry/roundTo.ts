/** Rounds a coordinate or length. Never returns −0, which would reverse the direction of an angle. */
export function roundTo(value: number, decimals: number): number {
  const factor = 10 ** decimals;
  return Math.round(value * factor) / factor + 0;
}
