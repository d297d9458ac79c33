import type { Stats } from 'node:fs';
import { lstat } from 'node:fs/promises';
import { errorCodeOf } from '../../node/errorCodeOf';

/** Returns the status of an item, without following links, or null if it doesn't exist. */
export async function statusOrNull(path: string): Promise<Stats | null> {
  try {
    return await lstat(path);
  } catch (error) {
    // If the path can't be checked, something may exist there, so the name isn't treated as free.
    if (errorCodeOf(error) === 'ENOENT') return null;
    throw error;
  }
}
