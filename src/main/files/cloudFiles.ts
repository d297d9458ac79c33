import { type Dirent, readlinkSync, type Stats, statSync } from 'node:fs';
import { join } from 'node:path';

/** Maximum size in bytes of a local file that may use no disk blocks, by platform. */
const BLOCKLESS_BYTES: Partial<Record<NodeJS.Platform, number>> = { darwin: 0, win32: 4096 };

/**
 * Whether the content of a file is only in OneDrive, iCloud or a similar service. Reading the file would
 * download it.
 */
export function isOnlyInCloud(
  { size, blocks }: Pick<Stats, 'size' | 'blocks'>,
  platform: NodeJS.Platform = process.platform,
): boolean {
  const least = BLOCKLESS_BYTES[platform];
  return least !== undefined && size > least && blocks === 0;
}

export type FolderEntry = Pick<Dirent, 'name' | 'isFile' | 'isDirectory' | 'isSymbolicLink'>;

/**
 * Returns the entries of a folder, in which files and folders of OneDrive are treated as such. Some versions
 * of Windows report them as links without a target.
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
