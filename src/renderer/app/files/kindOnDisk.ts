/** Returns the type of the item at a path, or null if it doesn't exist or can't be accessed. */
export async function kindOnDisk(path: string): Promise<'file' | 'folder' | null> {
  const stat = await dolva.fs.stat(path).catch(() => null);
  return stat?.kind ?? null;
}

/** Whether an item was moved or deleted. It may still exist if its drive or server doesn't respond. */
export async function isGoneFromDisk(path: string): Promise<boolean> {
  const stat = await dolva.fs.stat(path).catch(() => null);
  return !stat || (stat.kind === null && !stat.isOutOfReach);
}
