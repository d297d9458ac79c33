const NAMED_OUTLIERS = 8;

export interface Outlier {
  /** Type and id, as far as they are known. */
  readonly name: string;
  readonly x: number;
  readonly y: number;
}

/** Tells the agent which elements lie far from all others, and are therefore left out of an image or the bounds. */
export function outlierNote(
  subject: 'drawing' | 'model',
  outliers: readonly Outlier[],
  place: 'frame' | 'bounds' = 'frame',
): string {
  const named = outliers
    .slice(0, NAMED_OUTLIERS)
    .map(({ name, x, y }) => `${name} at (${Math.round(x)}, ${Math.round(y)})`);
  const list = named.join('; ') + (outliers.length > named.length ? '…' : '');
  return outliers.length === 1
    ? `1 element lies far from the rest of this ${subject} and is left out of the ${place}: ${list}. Check whether it belongs there; frame it with area or focus to look.`
    : `${outliers.length} elements lie far from the rest of this ${subject} and are left out of the ${place}: ${list}. Check whether they belong there; frame them with area or focus to look.`;
}
