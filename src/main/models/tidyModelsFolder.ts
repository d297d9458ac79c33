import type { Dirent } from 'node:fs';
import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../shared/isRecord';
import { PREPARED_META } from '../cad/files/preparedCache';

/** Matches the temporary files of `replaceFile` and `copyWhole`. */
const HALF_WRITTEN = /^\.[\da-f-]{36}\.tmp$/;

/**
 * Deletes unused files: those that were being written when the app was killed before `startedAt`, and folders
 * of earlier app versions, which created one for each save of a model.
 */
export async function tidyModelsFolder(home: string, startedAt: Date): Promise<void> {
  const root = join(home, 'Dolva', 'models');
  for (const folder of await entriesOf(root)) {
    if (!folder.isDirectory()) continue;
    const path = join(root, folder.name);
    if (await isOfOneSave(path)) await remove(path);
    else await removeHalfWritten(path, startedAt);
  }
}

async function isOfOneSave(folder: string): Promise<boolean> {
  try {
    const meta: unknown = JSON.parse(await readFile(join(folder, PREPARED_META), 'utf8'));
    return isRecord(meta) && typeof meta.source === 'string' && meta.version === undefined;
  } catch {
    return false;
  }
}

async function removeHalfWritten(folder: string, startedAt: Date): Promise<void> {
  for (const entry of await entriesOf(folder)) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) await removeHalfWritten(path, startedAt);
    else if (HALF_WRITTEN.test(entry.name)) {
      const written = await stat(path).catch(() => null);
      if (written && written.mtime < startedAt) await remove(path);
    }
  }
}

const entriesOf = (folder: string): Promise<readonly Dirent[]> =>
  readdir(folder, { withFileTypes: true }).catch(() => []);

const remove = (path: string): Promise<void> =>
  rm(path, { recursive: true, force: true }).catch((error: unknown) => {
    console.warn('[models] not removed', error);
  });
