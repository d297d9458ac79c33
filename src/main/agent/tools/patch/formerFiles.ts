import { constants } from 'node:fs';
import { copyFile, mkdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { kindAt } from '../../../../shell/kindAt';
import { removeOldItems } from '../../../files/removeOldItems';
import { freePath } from '../newFiles';

/** Time in ms after which the copy of a replaced file is removed. */
const KEPT_MS = 30 * 24 * 60 * 60_000;

const folderIn = (home: string): string => join(home, 'Dolva', 'replaced');

/** Returns the path of the folder for files that are replaced now. It may not exist yet. */
export const newFormerFolder = (home: string): string => join(folderIn(home), timeName(new Date()));

/**
 * Copies a file that the agent is about to replace, change or delete, so that the user can get it back.
 * Returns the path of the copy. The trash isn't used, because network drives have none.
 */
export async function keepFormerFile(home: string, path: string): Promise<string> {
  const folder = newFormerFolder(home);
  // Other users of the computer may not be allowed to read the file.
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const named = join(folder, basename(path));
  const copy = (await kindAt(named)) === null ? named : await freePath(named);
  await copyFile(path, copy, constants.COPYFILE_EXCL);
  return copy;
}

export const removeOldFormerFiles = (home: string): Promise<void> => removeOldItems(folderIn(home), KEPT_MS);

/** Returns the local time as the name of a folder, such as "2026-03-01 14.05.09". */
function timeName(time: Date): string {
  const two = (number: number) => String(number).padStart(2, '0');
  const day = [time.getFullYear(), two(time.getMonth() + 1), two(time.getDate())].join('-');
  return `${day} ${[time.getHours(), time.getMinutes(), time.getSeconds()].map(two).join('.')}`;
}
