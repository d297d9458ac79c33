import { lstat, rename } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { ExplorerRenameRequest } from '../../shared/records/files';
import { isSameIgnoringCase, renameItself } from '../files/renameItself';
import { checkedName, existsHere } from './createEntry';
import type { ExplorerRoots } from './ExplorerRoots';
import { statusOrNull } from './statusOrNull';

export async function renameEntry(
  roots: ExplorerRoots,
  owner: number,
  request: ExplorerRenameRequest,
): Promise<{ path: string }> {
  const newName = checkedName(request.newName);
  const { path } = await roots.resolveInRoot(owner, request.path, 'entry');
  // Throws if the item no longer exists.
  await lstat(path);
  const name = basename(path);
  if (newName === name) return { path };

  const target = join(dirname(path), newName);
  if (!(await statusOrNull(target))) {
    await rename(path, target);
    return { path: target };
  }
  if (!(await isSameIgnoringCase(path, target))) throw existsHere(newName);
  await renameItself(path, target);
  return { path: target };
}
