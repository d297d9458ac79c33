import { randomUUID } from 'node:crypto';
import { lstat, rename } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { foldCase } from './paths';

/**
 * Whether two existing paths lead to the same item and differ only in the case of letters, which many disks ignore. The
 * disks of macOS also ignore whether "ü" is one character or a "u" with a separate accent.
 */
export async function isSameIgnoringCase(one: string, other: string): Promise<boolean> {
  if (foldCase(one, 'darwin') !== foldCase(other, 'darwin')) return false;
  const [first, second] = await Promise.all([lstat(one), lstat(other)]);
  return first.dev === second.dev && first.ino === second.ino;
}

/**
 * Changes the case of letters in a name. Some file systems ignore a rename that only changes the case, so an
 * intermediate name is used.
 */
export async function renameItself(from: string, to: string): Promise<void> {
  const between = join(dirname(from), `.dolva-rename-${randomUUID()}`);
  await rename(from, between);
  try {
    await rename(between, to);
  } catch (error) {
    await rename(between, from);
    throw error;
  }
}
