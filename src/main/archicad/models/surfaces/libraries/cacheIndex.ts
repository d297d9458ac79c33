import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fieldsOf } from '../../../../../shared/read';
import { replaceFile } from '../../../../files/replaceFile';

const FILE = 'index.json';

/** Returns the index of a cache folder, or an empty object if it is missing or damaged. */
export async function readIndex(folder: string): Promise<Readonly<Record<string, unknown>>> {
  try {
    const index: unknown = JSON.parse(await readFile(join(folder, FILE), 'utf8'));
    return fieldsOf(index);
  } catch {
    return {};
  }
}

export const writeIndex = (folder: string, index: object): Promise<void> =>
  replaceFile(join(folder, FILE), Buffer.from(JSON.stringify(index)));
