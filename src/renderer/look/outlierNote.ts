const NAMED_OUTLIERS = 8;

export interface Outlier {
  /** Type and id, as far as they are known. */
  readonly name: string;
  readonly x: number;
  readonly y: number;
}

/** Tells the agent which elements are outside the image because they lie far from all others. */
export function outlierNote(subject: 'drawing' | 'model', outliers: readonly Outlier[]): string {
  const named = outliers
    .slice(0, NAMED_OUTLIERS)
    .map(({ name, x, y }) => `${name} at (${Math.round(x)}, ${Math.round(y)})`);
  const list = named.join('; ') + (outliers.length > named.length ? '…' : '');
  return outliers.length === 1
    ? `1 element lies far from the rest of this ${subject} and is left out of the frame: ${list}. Check whether it belongs there; frame it with area or focus to look.`
    : `${outliers.length} elements lie far from the rest of this ${subject} and are left out of the frame: ${list}. Check whether they belong there; frame them with area or focus to look.`;
}
