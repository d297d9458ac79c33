import { readlinkSync, realpathSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';

/** Maximum number of links that are followed in a row, as on most systems. */
const LINK_LIMIT = 40;

/** Returns the real path of a file after resolving all links. The file needn't exist yet. */
export function realTarget(path: string, links = 0): string {
  try {
    return realpathSync.native(path);
  } catch {
    const folder = dirname(path);
    if (folder === path) return path;
    const real = join(realTarget(folder, links), basename(path));
    const target = linkAt(real);
    // Writing through a link whose target doesn't exist creates the target.
    if (target === null || links >= LINK_LIMIT) return real;
    return realTarget(resolve(dirname(real), target), links + 1);
  }
}

function linkAt(path: string): string | null {
  try {
    return readlinkSync(path);
  } catch {
    return null;
  }
}
