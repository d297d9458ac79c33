import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { access, chmod, rename, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isHeld } from '../../shell/moveOverSync';
import { realTarget } from './realTarget';
import { type FileContent, writeNewFile } from './writeNewFile';

/**
 * Puts new content in the place of a file, which keeps its permissions, or makes the file. At every moment
 * the old content is there or the new one, never half of either. `check` has the last look at what is about
 * to be replaced, and throws to keep it.
 */
export async function replaceFile(
  path: string,
  content: FileContent,
  check = async (): Promise<void> => {},
): Promise<void> {
  // A link stays; what it leads to is replaced.
  const target = realTarget(path);
  const before = await stat(target).catch(() => null);
  // The rename asks for rights over the folder alone, and so would get past the file's own write protection.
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

/** On Windows nothing takes the place of a file while somebody reads it, which is soon over. */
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
