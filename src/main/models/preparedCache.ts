import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readFile, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { PrepareResult } from '../../shared/records/models';

const META = 'meta.json';

interface PreparedModelMeta {
  /** The path of the file that was converted. */
  readonly source: string;
  readonly app: string;
  readonly warning?: string;
}

/** The folder of what is made of a file. Every save of the file leads to another one. */
export async function preparedModelDir(path: string, home: string): Promise<string> {
  const { mtimeMs, size } = await stat(path);
  const digest = createHash('sha1').update(`${path}|${mtimeMs}|${size}`).digest('hex');
  return join(home, 'Dolva', 'models', digest);
}

/** Null unless the conversion was finished. */
export async function readPreparedCache(folder: string, fileName: string): Promise<PrepareResult | null> {
  const path = join(folder, fileName);
  if (!existsSync(path)) return null;
  try {
    const { app, approximate, note, warning } = JSON.parse(await readFile(join(folder, META), 'utf8'));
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
  await writeFile(join(folder, META), JSON.stringify(content, null, 2));
}
