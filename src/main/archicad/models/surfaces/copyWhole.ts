import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { copyFile, mkdir, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { moveOver } from '../../../files/replaceFile';

/** Copies a file in such a way that an incomplete copy never appears at the target path. */
export async function copyWhole(source: string, target: string): Promise<void> {
  const folder = dirname(target);
  await mkdir(folder, { recursive: true });
  const temporary = join(folder, `.${randomUUID()}.tmp`);
  try {
    // If the file system supports it, the copy shares its data with the original.
    await copyFile(source, temporary, constants.COPYFILE_FICLONE);
    await moveOver(temporary, target);
  } finally {
    await rm(temporary, { force: true });
  }
}
