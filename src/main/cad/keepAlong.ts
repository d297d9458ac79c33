import { existsSync } from 'node:fs';
import { readdir, rename, rm, stat } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { documentFolder } from './documents';

const PREFIXES: Readonly<Record<string, string>> = { '.rvt': '', '.pln': 'archicad-', '.3dm': 'rhino-' };

/** All that is kept about a document, such as its plan, follows it to its new path, also with a folder around it. */
export async function moveDocumentData(from: string, to: string, home: string): Promise<void> {
  try {
    const isFolder = (await stat(to)).isDirectory();
    for (const name of isFolder ? await readdir(to, { recursive: true }) : ['']) {
      const path = join(to, name);
      const prefix = PREFIXES[extname(path).toLowerCase()];
      if (prefix === undefined) continue;
      const [before, now] = [join(from, name), path].map((each) => documentFolder(each, home, prefix));
      if (!before || !now || before === now || !existsSync(before)) continue;
      // It tells of a file that lay there before.
      await rm(now, { recursive: true, force: true });
      await rename(before, now);
    }
  } catch (error) {
    // All of it can be read anew.
    console.warn(`[cad] what is kept about ${from} stays there:`, error);
  }
}
