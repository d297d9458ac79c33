import { existsSync } from 'node:fs';
import { rename, rm, stat } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { itemsBelow } from '../../files/itemsBelow';
import { documentFolder } from '../documents';

const PREFIXES: Readonly<Record<string, string>> = { '.rvt': '', '.pln': 'archicad-', '.3dm': 'rhino-' };

/**
 * Moves the stored data about a document, such as its plan, when the document or a folder around it was
 * moved.
 */
export async function moveDocumentData(from: string, to: string, home: string): Promise<void> {
  try {
    const isFolder = (await stat(to)).isDirectory();
    for await (const { path: name } of isFolder ? itemsBelow(to) : [{ path: '' }]) {
      const path = join(to, name);
      const prefix = PREFIXES[extname(path).toLowerCase()];
      if (prefix === undefined) continue;
      const [before, now] = [join(from, name), path].map((each) => documentFolder(each, home, prefix));
      if (!before || !now || before === now || !existsSync(before)) continue;
      // Existing data here belongs to a file that was at the new path before.
      await rm(now, { recursive: true, force: true });
      await rename(before, now);
    }
  } catch (error) {
    // Not fatal, because all of the data can be read again.
    console.warn(`[cad] the stored data about ${from} could not be moved:`, error);
  }
}
