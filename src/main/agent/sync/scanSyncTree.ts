import { lstat, readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { realPathOf } from '../../../node/realPathOf';
import { holdsSecrets } from '../../../shared/holdsSecrets';
import { inBatches } from '../../../shared/inBatches';
import { type FileState, isSameFile } from '../../files/fileVersion';
import { isWithinPath } from '../../files/paths';
import { forgetSyncPaths, type SyncManifest } from './syncManifest';

export interface ChangedFile extends FileState {
  /** Path relative to the folder, with "/" on every platform. */
  readonly path: string;
}

const CHECKS_AT_ONCE = 32;
const MAX_PATH_LENGTH = 1024;

/** Whether a file is a temporary or system file of another program. */
export function isNeverSynced(name: string): boolean {
  return name.startsWith('~$') || /^(?:\.ds_store|thumbs\.db)$/i.test(name);
}

/**
 * Returns the files at and below the given paths that have changed since their upload, and removes deleted
 * files from the manifest. The empty path stands for the folder itself. `root` must be a real path.
 */
export async function scanSyncTree(
  root: string,
  manifest: SyncManifest,
  places: ReadonlySet<string>,
): Promise<ChangedFile[]> {
  const seen = new Set<string>();
  const files = new Set<string>();
  const changed: ChangedFile[] = [];

  /**
   * Checks a path and returns the paths inside it if it is a folder. Symbolic links are skipped, so they are
   * never followed.
   */
  const check = async (path: string): Promise<string[]> => {
    if (seen.has(path)) return [];
    seen.add(path);
    const status = await lstat(join(root, path)).catch(() => null);
    if (status?.isDirectory()) {
      const names = await readdir(join(root, path)).catch(() => []);
      return names.map((name) => (path === '' ? name : `${path}/${name}`));
    }
    const name = path.slice(path.lastIndexOf('/') + 1);
    if (!status?.isFile() || isNeverSynced(name) || holdsSecrets(path)) return [];
    if (path.length > MAX_PATH_LENGTH) return [];
    files.add(path);
    const { size, mtimeMs } = status;
    if (!isSameFile(manifest.files.get(path), status)) changed.push({ path, size, mtimeMs });
    return [];
  };

  const reached = await inBatches([...places], CHECKS_AT_ONCE, async (path) => {
    // A parent folder may have been replaced by a link since the change was noted.
    const folder = await realPathOf(join(root, dirname(path))).catch(() => null);
    return folder !== null && isWithinPath(folder, root) ? [path] : [];
  });
  for (let next = reached.flat(); next.length > 0; ) {
    next = (await inBatches(next, CHECKS_AT_ONCE, check)).flat();
  }
  forgetSyncPaths(manifest, places, files);
  return changed;
}
