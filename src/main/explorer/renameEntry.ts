import { randomBytes } from 'node:crypto';
import { lstat, rename } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { ExplorerRenameRequest } from '../../shared/records/files';
import { checkedName, existsHere } from './createEntry';
import type { ExplorerRoots } from './ExplorerRoots';
import type { RunningCopies } from './RunningCopies';
import { statusOrNull } from './statusOrNull';

export async function renameEntry(
  roots: ExplorerRoots,
  owner: number,
  request: ExplorerRenameRequest,
  copies: RunningCopies,
): Promise<{ path: string }> {
  const newName = checkedName(request.newName);
  const { path } = await roots.resolveInRoot(owner, request.path, 'entry');
  const source = await lstat(path);
  const name = basename(path);
  if (newName === name) return { path };
  await copies.check(path);

  const target = join(dirname(path), newName);
  const found = await statusOrNull(target);
  if (!found) {
    await rename(path, target);
    return { path: target };
  }
  const isItself =
    newName.toLowerCase() === name.toLowerCase() && found.dev === source.dev && found.ino === source.ino;
  if (!isItself) throw existsHere(newName);

  // Some file systems ignore case, and therefore ignore a rename that only changes the case. An intermediate
  // name avoids this.
  const between = join(dirname(path), `.dolva-rename-${randomBytes(6).toString('hex')}`);
  await rename(path, between);
  try {
    await rename(between, target);
  } catch (error) {
    await rename(between, path);
    throw error;
  }
  return { path: target };
}
