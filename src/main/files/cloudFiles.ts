import { type Dirent, readlinkSync, type Stats, statSync } from 'node:fs';
import { join } from 'node:path';

/** Maximum size in bytes of a local file that may use no disk blocks, by platform. */
const BLOCKLESS_BYTES: Partial<Record<NodeJS.Platform, number>> = { darwin: 0, win32: 4096 };

/** Start of the real paths on servers, by platform. Network drives of Windows have the address of their server. */
const SERVERS: Partial<Record<NodeJS.Platform, RegExp>> = { darwin: /^\/Volumes\//, win32: /^\\\\/ };

/**
 * Whether the content of a file is only in OneDrive, iCloud or a similar service. Reading the file would
 * download it. `realPlace` is the real path of the file or of a folder around it: on a server, files may use no
 * disk blocks because equal parts are stored only once.
 */
export function isOnlyInCloud(
  { size, blocks }: Pick<Stats, 'size' | 'blocks'>,
  realPlace: string,
  platform: NodeJS.Platform = process.platform,
): boolean {
  const least = BLOCKLESS_BYTES[platform];
  return least !== undefined && size > least && blocks === 0 && !SERVERS[platform]?.test(realPlace);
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
