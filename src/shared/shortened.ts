/** Returns the first entries of a list. If it is longer, the last entry says how many more there are. */
export function shortened(entries: readonly string[], most: number): readonly string[] {
  const more = entries.length - most;
  return more > 0 ? [...entries.slice(0, most), `… and ${more} more`] : entries;
}
