import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

interface ItemBelow {
  /** Path relative to the folder. */
  readonly path: string;
  readonly isFolder: boolean;
}

/**
 * Returns everything in a folder and its subfolders. Links are returned, but not followed. Node's recursive
 * `readdir` follows them, so two links to a parent folder would fill the memory.
 */
export async function* itemsBelow(root: string): AsyncGenerator<ItemBelow> {
  const folders = [''];
  for (const folder of folders) {
    for (const entry of await readdir(join(root, folder), { withFileTypes: true })) {
      const path = join(folder, entry.name);
      const isFolder = entry.isDirectory();
      if (isFolder) folders.push(path);
      yield { path, isFolder };
    }
  }
}
