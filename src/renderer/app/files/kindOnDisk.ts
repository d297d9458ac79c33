/** Returns the type of the item at a path, or null if it doesn't exist or can't be accessed. */
export async function kindOnDisk(path: string): Promise<'file' | 'folder' | null> {
  const stat = await dolva.fs.stat(path).catch(() => null);
  return stat?.kind ?? null;
}
