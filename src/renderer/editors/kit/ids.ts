/**
 * Returns the ids that are not removed. If none is removed, the same array is returned to avoid rendering
 * again.
 */
export function without(ids: readonly string[], removed: readonly string[]): readonly string[] {
  if (ids.length === 0 || removed.length === 0) return ids;
  const gone = new Set(removed);
  return ids.some((id) => gone.has(id)) ? ids.filter((id) => !gone.has(id)) : ids;
}

export const union = (ids: readonly string[], more: readonly string[]) => [...new Set([...ids, ...more])];
