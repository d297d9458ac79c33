import { stat } from 'node:fs/promises';

/** Null unless a regular file is there. */
export async function sizeOfFile(path: string): Promise<number | null> {
  const found = await stat(path).catch(() => null);
  return found?.isFile() ? found.size : null;
}
