import type { Stats } from 'node:fs';
import { lstat } from 'node:fs/promises';
import { systemCodeOf } from './failures';

/** The status of the item itself, not of what a link leads to; null when there is none. */
export async function statusOrNull(path: string): Promise<Stats | null> {
  try {
    return await lstat(path);
  } catch (error) {
    // A place that can't be looked at may hold something, so it never counts as free.
    if (systemCodeOf(error) === 'ENOENT') return null;
    throw error;
  }
}
