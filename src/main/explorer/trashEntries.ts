import { lstat } from 'node:fs/promises';
import type { ExplorerTrashAnswer, ExplorerTrashRequest, ItemFailure } from '../../shared/records/files';
import type { ShellSystem } from '../../shell/shell';
import { ExplorerRefusal, trashError } from '../files/failures';
import type { ExplorerRoots } from './ExplorerRoots';

export async function trashEntries(
  roots: ExplorerRoots,
  owner: number,
  request: ExplorerTrashRequest,
  moveToTrash: ShellSystem['moveToTrash'],
): Promise<ExplorerTrashAnswer> {
  if (!Array.isArray(request.paths)) throw new ExplorerRefusal('unknown', 'No paths to remove.');
  const texts = request.paths.filter((path) => typeof path === 'string');

  const trashed: string[] = [];
  const failed: ItemFailure[] = [];
  const fail = (path: string, error: unknown) => {
    const { code, message } = trashError(error);
    failed.push({ path, code, message });
  };
  /** Resolved paths, keyed by the requested paths. */
  const waiting = new Map<string, string>();
  // Folders are sorted before their content, which is moved to the trash with them.
  for (const path of [...new Set(texts)].sort((a, b) => a.length - b.length)) {
    try {
      const entry = await roots.resolveInRoot(owner, path, 'entry');
      await lstat(entry.path);
      waiting.set(path, entry.path);
    } catch (error) {
      fail(path, error);
    }
  }
  while (waiting.size > 0) {
    const batch: (readonly [path: string, resolved: string])[] = [];
    for (const entry of waiting) {
      if (!batch.some(([, folder]) => roots.isWithin(folder, entry[1]))) batch.push(entry);
    }
    const reasons = await moveToTrash(batch.map(([, resolved]) => resolved));
    for (const [index, [path, resolved]] of batch.entries()) {
      waiting.delete(path);
      const reason = reasons[index];
      if (reason) {
        fail(path, new Error(reason));
        continue;
      }
      trashed.push(path);
      for (const [inside, itsPath] of waiting) {
        if (!roots.isWithin(resolved, itsPath)) continue;
        waiting.delete(inside);
        trashed.push(inside);
      }
    }
  }
  return { trashed, failed };
}
