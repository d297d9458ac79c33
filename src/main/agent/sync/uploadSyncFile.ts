import { realpath } from 'node:fs/promises';
import { join } from 'node:path';
import { isWithinPath } from '../../files/paths';
import { putBlockBlob } from './putBlockBlob';
import type { TryOptions } from './tries';

/** What a file turns out to be that was taken away, or became a folder, since it was listed. */
const GONE = new Set(['ENOENT', 'ENOTDIR', 'EISDIR']);

/** `root` is the synced folder's real path, and the file's path is relative to it. */
export async function uploadSyncFile(
  root: string,
  path: string,
  address: string,
  options: TryOptions,
): Promise<'uploaded' | 'gone' | 'failed'> {
  try {
    const file = await realpath(join(root, path));
    // A link has taken its place.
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
