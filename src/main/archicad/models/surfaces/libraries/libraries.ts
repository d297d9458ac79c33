import { createHash } from 'node:crypto';
import type { Dirent } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';

/**
 * A library that a project has loaded. This is a folder, or a container that only Archicad's converter can
 * unpack.
 */
export interface Library {
  readonly name: string;
  readonly path: string;
  readonly type: string;
}

const MAX_ENTRIES = 50_000;
const PICTURE = /\.(?:jpe?g|png|gif|bmp|webp)$/i;

export const isContainer = (path: string): boolean => /\.(?:libpack|lcf)$/i.test(path);

/**
 * Sorts libraries in the order in which they are searched. The embedded library takes precedence, and
 * containers come last, because unpacking them is slow.
 */
export function inSearchOrder(libraries: readonly Library[]): readonly Library[] {
  const rank = ({ type, path }: Library) => (type === 'EmbeddedLibrary' ? 0 : isContainer(path) ? 2 : 1);
  return libraries.toSorted((one, other) => rank(one) - rank(other));
}

/** Returns the name of an image in lower case and without its extension, which surfaces often omit. */
export const pictureKey = (name: string): string => name.trim().replace(PICTURE, '').trim().toLowerCase();

export const pictureKeyOfFile = (name: string): string | null =>
  PICTURE.test(name) ? pictureKey(name) : null;

/** Returns the key of a library part's file, or null for other files. */
export const partKeyOfFile = (name: string): string | null =>
  /\.gsm$/i.test(name) ? name.slice(0, -4).toLowerCase() : null;

/**
 * Returns the paths of all files below a folder, keyed by `keyOf` their name. If two files have the same key,
 * the one closer to the root counts.
 */
export async function filesByKey(
  root: string,
  keyOf: (name: string) => string | null,
  mostEntries = MAX_ENTRIES,
): Promise<ReadonlyMap<string, string>> {
  const files = new Map<string, string>();
  const folders = [root];
  let left = mostEntries;
  for (const folder of folders) {
    const entries = await readdir(folder, { withFileTypes: true }).catch((): Dirent[] => []);
    for (const entry of entries.slice(0, left)) {
      const path = join(folder, entry.name);
      if (entry.isDirectory()) folders.push(path);
      const key = entry.isDirectory() ? null : keyOf(entry.name);
      if (key !== null && !files.has(key)) files.set(key, path);
    }
    left -= entries.length;
    if (left <= 0) break;
  }
  return files;
}

export const isFolder = (path: string): Promise<boolean> =>
  stat(path).then(
    (file) => file.isDirectory(),
    () => false,
  );

export const sha1 = (...parts: readonly (string | number)[]): string =>
  createHash('sha1').update(parts.join('|')).digest('hex');
