import { lstat } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { ExplorerTrashAnswer, ExplorerTrashRequest, ItemFailure } from '../../shared/records/files';
import { type ExplorerRoots, isAbsolutePath } from './ExplorerRoots';
import { ExplorerRefusal, trashError } from './failures';

export async function trashEntries(
  roots: ExplorerRoots,
  owner: number,
  request: ExplorerTrashRequest,
  moveToTrash: (path: string) => Promise<void>,
): Promise<ExplorerTrashAnswer> {
  if (!Array.isArray(request.paths)) throw new ExplorerRefusal('unknown', 'No paths to remove.');
  const texts = request.paths.filter((path) => typeof path === 'string');
  // Folders come before what lies in them, and take it along.
  const paths = [...new Set(texts)].sort((a, b) => a.length - b.length);

  const trashed: string[] = [];
  const failed: ItemFailure[] = [];
  const moved: string[] = [];
  const isGoneAlready = (path: string) =>
    isAbsolutePath(path) && moved.some((folder) => roots.isWithin(folder, resolve(path)));
  for (const path of paths) {
    try {
      if (!isGoneAlready(path)) {
        const entry = await roots.resolveInRoot(owner, path, 'entry');
        await lstat(entry.path);
        await moveToTrash(entry.path);
        moved.push(entry.path);
      }
      trashed.push(path);
    } catch (error) {
      const { code, message } = trashError(error);
      failed.push({ path, code, message });
    }
  }
  return { trashed, failed };
}
