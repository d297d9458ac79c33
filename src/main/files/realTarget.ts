import { readlink, realpath } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';

/** Maximum number of links that are followed in a row, as on most systems. */
const LINK_LIMIT = 40;

/**
 * Returns the real path of a file after resolving all links. The file needn't exist yet. Takes minutes if the
 * path leads to an unreachable server.
 */
export async function realTarget(path: string, links = 0): Promise<string> {
  try {
    return await realpath(path);
  } catch {
    const folder = dirname(path);
    if (folder === path) return path;
    const real = join(await realTarget(folder, links), basename(path));
    const target = await readlink(real).catch(() => null);
    // Writing through a link whose target doesn't exist creates the target.
    if (target === null || links >= LINK_LIMIT) return real;
    return realTarget(resolve(dirname(real), target), links + 1);
  }
}
