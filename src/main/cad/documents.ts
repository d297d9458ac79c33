import { createHash } from 'node:crypto';
import { realpathSync } from 'node:fs';
import fs from 'node:fs/promises';
import { isAbsolute, join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

/** Returns a key that is equal for all paths that lead to the same document. */
export function documentKey(path: string): string {
  return cachedRealPath(resolve(path)).replace(/\/+$/, '').normalize('NFC').toLowerCase();
}

export function sameDocument(a: unknown, b: string): boolean {
  return typeof a === 'string' && a !== '' && documentKey(a) === documentKey(b);
}

/**
 * Returns the folder for all data about a document. Its name is derived from the path as given, not from
 * `documentKey`, because the agent's scripts look for it there.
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

interface Lookup {
  /** Time in ms. */
  readonly startedAt: number;
  readonly done: Promise<void>;
}

/** Pending lookups, keyed by path. */
const lookups = new Map<string, Lookup>();

const CAD_FILE = /\.(?:pl[anp]|rvt|rfa|3dm)$/i;

/**
 * Resolves the links of CAD files among the values before `documentKey` needs them. Waits at most a second:
 * while a lookup is delayed, new paths are returned as they are.
 */
export async function resolveDocuments(values: readonly unknown[]): Promise<void> {
  for (const value of values) {
    if (typeof value !== 'string' || !CAD_FILE.test(value) || !isAbsolute(value)) continue;
    const path = resolve(value);
    if (known.has(path)) continue;
    if (isDelayed()) return;
    await Promise.race([lookUp(path), wait(FRESH_MS, null, { ref: false })]);
  }
}

const isDelayed = () => [...lookups.values()].some(({ startedAt }) => Date.now() - startedAt >= FRESH_MS);

/**
 * Resolves links. The first lookup of a path is synchronous and blocks the whole app, for up to a minute if a
 * server is unreachable. So `resolveDocuments` looks up new paths beforehand. Known paths are looked up again
 * in the background, and while that is delayed, new paths are returned as they are.
 */
function cachedRealPath(path: string): string {
  const now = Date.now();
  const before = known.get(path);
  if (before) {
    if (now - before.at > FRESH_MS && lookups.size === 0) void lookUp(path);
    return before.real;
  }
  if (isDelayed()) return path;
  try {
    return keep(path, realpathSync.native(path));
  } catch {
    return path;
  }
}

function lookUp(path: string): Promise<void> {
  const pending = lookups.get(path);
  if (pending) return pending.done;
  const run = async () => {
    try {
      keep(path, await fs.realpath(path));
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') known.delete(path);
      // Without an entry, the next lookup would be synchronous, and would wait for the same server.
      else keep(path, known.get(path)?.real ?? path);
    } finally {
      lookups.delete(path);
    }
  };
  const done = run();
  lookups.set(path, { startedAt: Date.now(), done });
  return done;
}

function keep(path: string, real: string): string {
  if (known.size >= MAX_KNOWN) known.clear();
  known.set(path, { real, at: Date.now() });
  return real;
}
