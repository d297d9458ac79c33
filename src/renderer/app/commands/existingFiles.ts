import type { CommandFile } from '../../../shared/records/commands';
import { kindOnDisk } from '../explorer/kindOnDisk';

/** Those of a command's files that are still there: the agent is told of no others. */
export async function existingFiles(files: readonly CommandFile[]): Promise<readonly CommandFile[]> {
  const kinds = await Promise.all(files.map(({ local_path }) => kindOnDisk(local_path)));
  return files.filter((_, place) => kinds[place] === 'file');
}
