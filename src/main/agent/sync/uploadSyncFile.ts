import { join } from 'node:path';
import { realPathOf } from '../../../node/realPathOf';
import { isWithinPath } from '../../files/paths';
import { putBlockBlob } from './putBlockBlob';
import type { TryOptions } from './tries';

/** Error codes of a file that has been deleted or replaced by a folder since it was listed. */
const GONE = new Set(['ENOENT', 'ENOTDIR', 'EISDIR']);

/** Uploads a file. `root` is the real path of the synced folder, and `path` is relative to it. */
export async function uploadSyncFile(
  root: string,
  path: string,
  address: string,
  options: TryOptions,
): Promise<'uploaded' | 'gone' | 'failed'> {
  try {
    const file = await realPathOf(join(root, path));
    // The file has been replaced by a link that leads out of the folder.
    if (!isWithinPath(file, root)) return 'gone';
    await putBlockBlob(file, address, options);
    return 'uploaded';
  } catch (error) {
    const { code = '', message } = error as NodeJS.ErrnoException;
    if (GONE.has(code)) return 'gone';
    if (!options.signal.aborted) console.warn(`[blob-sync] could not upload ${path}:`, message || code);
    return 'failed';
  }
}
