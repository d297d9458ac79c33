import type { Dirent } from 'node:fs';
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

/** Matches the temporary files of `replaceFile` and `copyWhole`. */
const HALF_WRITTEN = /^\.[\da-f-]{36}\.tmp$/;

/** Deletes the files that were being written when the app was killed before `startedAt`. */
export function tidyModelsFolder(home: string, startedAt: Date): Promise<void> {
  return removeHalfWritten(join(home, 'Dolva', 'models'), startedAt);
}

async function removeHalfWritten(folder: string, startedAt: Date): Promise<void> {
  for (const entry of await entriesOf(folder)) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) await removeHalfWritten(path, startedAt);
    else if (HALF_WRITTEN.test(entry.name)) {
      const written = await stat(path).catch(() => null);
      if (!written || written.mtime >= startedAt) continue;
      await rm(path, { force: true }).catch((error) => console.warn('[models] not removed', error));
    }
  }
}

const entriesOf = (folder: string): Promise<readonly Dirent[]> =>
  readdir(folder, { withFileTypes: true }).catch(() => []);
