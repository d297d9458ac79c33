import { realpath as followLinks } from 'node:fs';
import { realpath } from 'node:fs/promises';
import { promisify } from 'node:util';

/**
 * Returns the path of an item without links. Windows doesn't know it on RAM disks and on some cloud and network
 * drives. There, the links are followed one by one.
 */
export async function realPathOf(path: string): Promise<string> {
  return realpath(path).catch(() => promisify(followLinks)(path));
}
