import { stat } from 'node:fs/promises';
import { answersWithin } from './answering';

/** Returns null if nothing can be reached at the path. */
export async function kindAt(path: string): Promise<'file' | 'folder' | 'other' | null> {
  const status = (await answersWithin(path)) ? await stat(path).catch(() => null) : null;
  if (!status) return null;
  if (status.isDirectory()) return 'folder';
  return status.isFile() ? 'file' : 'other';
}
