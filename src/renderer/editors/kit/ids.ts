/**
 * Returns the ids that are not removed. If none is removed, the same array is returned to avoid rendering
 * again.
 */
export function without(ids: readonly string[], removed: readonly string[]): readonly string[] {
  if (ids.length === 0 || removed.length === 0) return ids;
  const removedIds = new Set(removed);
  return ids.some((id) => removedIds.has(id)) ? ids.filter((id) => !removedIds.has(id)) : ids;
}

/** Returns the ids without the elements of an edit that has ended. Those of another edit in progress stay listed. */
export function withoutEnded(inflightIds: readonly string[], ended: readonly string[]): readonly string[] {
  const counts = new Map<string, number>();
  for (const id of ended) counts.set(id, (counts.get(id) ?? 0) + 1);
  return inflightIds.filter((id) => {
    const count = counts.get(id) ?? 0;
    counts.set(id, count - 1);
    return count <= 0;
  });
}

export const union = (ids: readonly string[], more: readonly string[]) => [...new Set([...ids, ...more])];
