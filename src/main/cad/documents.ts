import { createHash } from 'node:crypto';
import { realpathSync } from 'node:fs';
import fs from 'node:fs/promises';
import { join, resolve } from 'node:path';

/** Returns a key that is equal for all paths that lead to the same document. */
export function documentKey(path: string): string {
  return realPathOf(resolve(path)).replace(/\/+$/, '').normalize('NFC').toLowerCase();
}

export function sameDocument(a: unknown, b: string): boolean {
  return typeof a === 'string' && a !== '' && documentKey(a) === documentKey(b);
}

/**
 * Returns the folder for all data about a document. Its name is derived from the path as given, not from
 * `documentKey`, because earlier versions and the agent's scripts look for it there.
 */
export function documentFolder(path: string, home: string, prefix: string): string {
  const digest = createHash('sha1').update(resolve(path).toLowerCase()).digest('hex');
  return join(home, 'Dolva', 'models', `${prefix}${digest}`);
}

/**
 * Returns the file name for the image of a view. Letters of all languages are kept, so that no two views
 * share a file.
 */
export const viewPictureName = (view: string): string =>
  `${view.normalize('NFC').replace(/[^\p{L}\p{N}_-]+/gu, '_')}.png`;

const FRESH_MS = 1000;
const MAX_KNOWN = 10_000;

/** Resolved paths, with the time in ms of each lookup. */
const known = new Map<string, { readonly real: string; readonly at: number }>();
/** Start time in ms of the lookup that is running in the background, or null. Only one runs at a time. */
let lookupSince: number | null = null;

/**
 * Resolves links. The first lookup of a path is synchronous and blocks the whole app, for up to a minute if a
 * server is unreachable. Known paths are therefore looked up again in the background, and while that is
 * delayed, new paths are returned as they are.
 */
function realPathOf(path: string): string {
  const now = Date.now();
  const before = known.get(path);
  if (before) {
    if (now - before.at > FRESH_MS && lookupSince === null) void lookUp(path);
    return before.real;
  }
  if (lookupSince !== null && now - lookupSince > FRESH_MS) return path;
  try {
    return keep(path, realpathSync.native(path));
  } catch {
    return path;
  }
}

async function lookUp(path: string): Promise<void> {
  lookupSince = Date.now();
  try {
    keep(path, await fs.realpath(path));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') known.delete(path);
  } finally {
    lookupSince = null;
  }
}

function keep(path: string, real: string): string {
  if (known.size >= MAX_KNOWN) known.clear();
  known.set(path, { real, at: Date.now() });
  return real;
}
