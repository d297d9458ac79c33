import type { CommandFile } from '../../../shared/records/commands';
import { kindOnDisk } from '../files/kindOnDisk';

/** Returns the files of a command that still exist. The agent isn't told about the others. */
export async function existingFiles(files: readonly CommandFile[]): Promise<readonly CommandFile[]> {
  const kinds = await Promise.all(files.map(({ local_path }) => kindOnDisk(local_path)));
  return files.filter((_, place) => kinds[place] === 'file');
}
