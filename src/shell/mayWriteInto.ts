import { mkdtemp, rmdir } from 'node:fs/promises';
import { join } from 'node:path';

/**
 * Whether the app can create files in a folder. This is tested by creating one, because the file mode doesn't
 * include Windows permissions.
 */
export async function mayWriteInto(folder: string): Promise<boolean> {
  try {
    await rmdir(await mkdtemp(join(folder, '.dolva-')));
    return true;
  } catch {
    return false;
  }
}
