/**
 * Returns the ids that are not removed. If none is removed, the same array is returned to avoid rendering
 * again.
 */
export function without(ids: readonly string[], removed: readonly string[]): readonly string[] {
  if (ids.length === 0 || removed.length === 0) return ids;
  const removedIds = new Set(removed);
  return ids.some((id) => removedIds.has(id)) ? ids.filter((id) => !removedIds.has(id)) : ids;
}

export const union = (ids: readonly string[], more: readonly string[]) => [...new Set([...ids, ...more])];
