import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { documentFolder } from '../cad/documents';
import { replaceFile } from '../files/replaceFile';

/** Returns the folder with everything read from a document. */
export const revitCacheDirFor = (path: string, home: string): string => documentFolder(path, home, '');

export const revitCacheFile = (path: string, home: string, name: string): string =>
  join(revitCacheDirFor(path, home), name);

/** Writes a file so that a crash leaves either the old or the new content, never a part of one. */
export async function writeFileAtomic(file: string, text: string): Promise<void> {
  await mkdir(dirname(file), { recursive: true });
  await replaceFile(file, Buffer.from(text));
}
