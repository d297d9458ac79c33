import { mkdtemp, rmdir } from 'node:fs/promises';
import { join } from 'node:path';

/** Returns whether files can be made in a folder. Only trying tells: Windows keeps permissions apart from the mode. */
export async function mayWriteInto(folder: string): Promise<boolean> {
  try {
    await rmdir(await mkdtemp(join(folder, '.dolva-')));
    return true;
  } catch {
    return false;
  }
}
