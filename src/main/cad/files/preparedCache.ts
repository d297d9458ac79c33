import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../../shared/isRecord';
import type { PrepareResult } from '../../../shared/records/models';
import { versionOf } from '../../files/fileVersion';
import { replaceFile } from '../../files/replaceFile';

export const PREPARED_META = 'meta.json';

interface PreparedModelMeta {
  /** Path of the file that was converted. */
  readonly source: string;
  /** Version of the file that was converted. After a save, the file is converted again. */
  readonly version: string;
  readonly app: string;
  readonly warning?: string;
}

/**
 * Returns the folder for everything that is converted from a file. All versions share it, or each save would
 * leave a whole model on the disk.
 */
export function preparedModelDir(path: string, home: string): string {
  const digest = createHash('sha1').update(path).digest('hex');
  return join(home, 'Dolva', 'models', digest);
}

/** Returns a text that differs after each save. */
export async function fileVersion(path: string): Promise<string> {
  return versionOf(await stat(path));
}

/** Returns null unless the conversion of this version was finished. */
export async function readPreparedCache(
  folder: string,
  fileName: string,
  version: string,
): Promise<PrepareResult | null> {
  const path = join(folder, fileName);
  if (!existsSync(path)) return null;
  try {
    const meta: unknown = JSON.parse(await readFile(join(folder, PREPARED_META), 'utf8'));
    if (!isRecord(meta) || meta.version !== version) return null;
    const { app, approximate, note, warning } = meta as Partial<PrepareResult> & { app: string };
    return {
      status: 'ready',
      path,
      source: 'cache',
      app,
      ...(approximate !== undefined && { approximate }),
      ...(note !== undefined && { note }),
      ...(warning !== undefined && { warning }),
    };
  } catch {
    return null;
  }
}

/** Marks a conversion as finished. */
export async function writePreparedMeta(folder: string, meta: PreparedModelMeta): Promise<void> {
  const content = { ...meta, created_at: new Date().toISOString() };
  await mkdir(folder, { recursive: true });
  await replaceFile(join(folder, PREPARED_META), Buffer.from(JSON.stringify(content, null, 2)));
}
