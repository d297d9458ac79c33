import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

/** Removes the files and folders in a folder that haven't changed for `keptMs`. Only logs a failure. */
export async function removeOldItems(folder: string, keptMs: number): Promise<void> {
  try {
    for (const name of await readdir(folder).catch(() => [])) {
      const path = join(folder, name);
      const { mtimeMs } = await stat(path);
      if (Date.now() - mtimeMs > keptMs) await rm(path, { recursive: true, force: true });
    }
  } catch (error) {
    console.warn(`[files] what is old in ${folder} could not be removed:`, error);
  }
}
