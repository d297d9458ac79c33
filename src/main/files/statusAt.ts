import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import { errorCodeOf } from '../../node/errorCodeOf';

const MISSING: ReadonlySet<string | null> = new Set(['ENOENT', 'ENOTDIR', 'ENAMETOOLONG', 'ELOOP']);

/** Returns the status of a file or folder, or null if it doesn't exist. Throws if that can't be checked. */
export async function statusAt(path: string): Promise<Stats | null> {
  return stat(path).catch((error: unknown) => {
    if (MISSING.has(errorCodeOf(error))) return null;
    throw error;
  });
}
