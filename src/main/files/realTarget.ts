import { readlinkSync, realpathSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';

/** As many links in a row as systems follow before they give up. */
const LINK_LIMIT = 40;

/** Where a file at this path really lies, or would lie once it is made. */
export function realTarget(path: string, links = 0): string {
  try {
    return realpathSync.native(path);
  } catch {
    const folder = dirname(path);
    if (folder === path) return path;
    const real = join(realTarget(folder, links), basename(path));
    const target = linkAt(real);
    // Whoever writes through a link to nothing makes the file that the link names.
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
