/** Compares two strings by code units, which sorts ISO times chronologically. */
export function compareText(a: string, b: string): number {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}
