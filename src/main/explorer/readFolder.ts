import type { Dirent, Stats } from 'node:fs';
import { lstat, opendir } from 'node:fs/promises';
import { join } from 'node:path';
import { compareExplorerEntries } from '../../shared/explorerOrder';
import { inBatches } from '../../shared/inBatches';
import type { ExplorerEntry, ExplorerListing } from '../../shared/records/files';
import { STATUS_READS, targetStatus } from '../../shell/answering';
import { isMacPackage } from '../../shell/macPackages';
import { isHiddenName, isUndecodable } from '../files/names';
import { extensionOf } from '../files/paths';

const MAX_ENTRIES = 5000;
const READ_AHEAD = 1000;

interface Item {
  readonly name: string;
  readonly kind: 'file' | 'folder';
  /** Set only for symbolic links: the status of the target, or null if it doesn't exist. */
  readonly target?: Stats | null;
}

/**
 * Returns the first 5,000 entries of a folder in sorted order. The folder is read in pieces, and surplus
 * entries are dropped on the way, so that a folder with 100,000 files doesn't block the process.
 */
export async function readFolder(path: string): Promise<ExplorerListing> {
  const links: string[] = [];
  const found = new FirstItems();
  for await (const entry of await opendir(path, { bufferSize: READ_AHEAD })) {
    if (isHiddenName(entry.name)) continue;
    if (entry.isSymbolicLink()) links.push(entry.name);
    else found.add({ name: entry.name, kind: isUnfolded(entry) ? 'folder' : 'file' });
  }
  const targets = await inBatches(links, STATUS_READS, async (name) => {
    const target = await targetStatus(join(path, name));
    return { name, kind: target?.isDirectory() ? 'folder' : 'file', target } as const;
  });
  for (const link of targets) found.add(link);

  const entries = await inBatches(found.take(), STATUS_READS, (item) => describe(path, item));
  return { entries: entries.filter((entry) => entry !== null), truncated: found.truncated };
}

const isUnfolded = (entry: Dirent) => entry.isDirectory() && !isMacPackage(entry.name);

/** Returns null if the item has been deleted since the folder was read. */
async function describe(folder: string, { name, kind, target }: Item): Promise<ExplorerEntry | null> {
  const path = join(folder, name);
  const status = target ?? (await lstat(path).catch(() => null));
  const isLink = target !== undefined;
  if (!status && !isLink && !isUndecodable(name)) return null;
  return {
    name,
    path,
    kind,
    size: kind === 'folder' ? 0 : (status?.size ?? 0),
    mtimeMs: status?.mtimeMs ?? 0,
    ext: kind === 'folder' ? '' : extensionOf(name),
    ...(isLink ? { symlink: true } : {}),
  };
}

/** Keeps the first items in sorted order, however many are added. */
class FirstItems {
  #items: Item[] = [];
  truncated = false;

  add(item: Item): void {
    this.#items.push(item);
    // Sorting only from time to time, with a limited number of items, keeps each pause short.
    if (this.#items.length >= 2 * MAX_ENTRIES) this.take();
  }

  take(): readonly Item[] {
    this.#items.sort(compareExplorerEntries);
    if (this.#items.length > MAX_ENTRIES) {
      this.truncated = true;
      this.#items.length = MAX_ENTRIES;
    }
    return this.#items;
  }
}
