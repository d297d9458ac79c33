import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { copyFile, mkdir, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { moveOver } from '../../files/replaceFile';

/** Copies a file so that half of it is never found under its name. */
export async function copyWhole(source: string, target: string): Promise<void> {
  const folder = dirname(target);
  await mkdir(folder, { recursive: true });
  const temporary = join(folder, `.${randomUUID()}.tmp`);
  try {
    // Where the disk can, both share their bytes.
    await copyFile(source, temporary, constants.COPYFILE_FICLONE);
    await moveOver(temporary, target);
  } finally {
    await rm(temporary, { force: true });
  }
}
