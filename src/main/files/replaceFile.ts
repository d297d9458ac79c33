import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { access, chmod, rename, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isHeld } from '../../shell/moveOverSync';
import { realTarget } from './realTarget';
import { type FileContent, writeNewFile } from './writeNewFile';

/**
 * Replaces the content of a file and keeps its permissions, or creates the file. The file always contains
 * either the old or the new content, never a part of it. `check` is called just before the file is replaced,
 * and can throw to prevent it.
 */
export async function replaceFile(
  path: string,
  content: FileContent,
  check = async (): Promise<void> => {},
): Promise<void> {
  // If the path is a link, its target is replaced and the link stays.
  const target = realTarget(path);
  const before = await stat(target).catch(() => null);
  // Renaming only requires write access to the folder, so it would ignore the write protection of the file.
  if (before) await access(target, constants.W_OK);
  const temporary = join(dirname(target), `.${randomUUID()}.tmp`);
  try {
    await writeNewFile(temporary, content);
    if (before) await chmod(temporary, before.mode);
    await check();
    await moveOver(temporary, target);
  } finally {
    await rm(temporary, { force: true });
  }
}

const MOVE_TRIES = 20;

/**
 * Moves a file over another one. Windows doesn't allow this while another program reads the file, so it is
 * retried for a while.
 */
export async function moveOver(from: string, to: string): Promise<void> {
  for (let tries = 1; ; tries += 1) {
    try {
      return await rename(from, to);
    } catch (error) {
      if (!isHeld(error) || tries === MOVE_TRIES) throw error;
      await wait(50 + 25 * tries);
    }
  }
}
