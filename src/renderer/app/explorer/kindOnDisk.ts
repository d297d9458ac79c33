/** Null when nothing can be reached at the path. */
export async function kindOnDisk(path: string): Promise<'file' | 'folder' | null> {
  const stat = await dolva.fs.stat(path).catch(() => null);
  return stat?.kind ?? null;
}
