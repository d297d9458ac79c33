import { type Dirent, readlinkSync, type Stats, statSync } from 'node:fs';
import { join } from 'node:path';

/** Sizes in bytes up to which a system may keep a file without any blocks of its own. */
const BLOCKLESS_BYTES: Partial<Record<NodeJS.Platform, number>> = { darwin: 0, win32: 4096 };

/** Whether only OneDrive, iCloud or the like has the content of a file. Reading the file would download it. */
export function isOnlyInCloud(
  { size, blocks }: Pick<Stats, 'size' | 'blocks'>,
  platform: NodeJS.Platform = process.platform,
): boolean {
  const least = BLOCKLESS_BYTES[platform];
  return least !== undefined && size > least && blocks === 0;
}

export type FolderEntry = Pick<Dirent, 'name' | 'isFile' | 'isDirectory' | 'isSymbolicLink'>;

/**
 * Returns the entries of a folder with files and folders of OneDrive as such: some versions of Windows report them as
 * links, which lead nowhere.
 */
export function withCloudEntries(
  folder: string,
  entries: readonly Dirent[],
  platform: NodeJS.Platform = process.platform,
): FolderEntry[] {
  return entries.map((entry) => {
    if (platform !== 'win32' || !entry.isSymbolicLink()) return entry;
    const path = join(folder, entry.name);
    try {
      readlinkSync(path);
      return entry;
    } catch {
      const status = statSync(path, { throwIfNoEntry: false });
      if (!status) return entry;
      return {
        name: entry.name,
        isFile: () => status.isFile(),
        isDirectory: () => status.isDirectory(),
        isSymbolicLink: () => false,
      };
    }
  });
}
