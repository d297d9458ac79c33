import { lstat, readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

export const existsAt = (path: string): Promise<boolean> =>
  lstat(path).then(
    () => true,
    () => false,
  );

/**
 * Returns a path with the names that the disk has, if they look the same: Macs store "ö" as two characters,
 * while people and models write one. Blanks around a new name are removed.
 */
export async function spelledOnDisk(path: string): Promise<string> {
  const folder = dirname(path);
  if (folder === path || (await existsAt(path))) return path;
  const parent = await spelledOnDisk(folder);
  const name = basename(path);
  const names = await readdir(parent).catch(() => []);
  const find = (wanted: string) =>
    names.find((candidate) => candidate.normalize('NFC') === wanted.normalize('NFC'));
  return join(parent, find(name) ?? find(name.trim()) ?? (name.trim() || name));
}
