import { createHash } from 'node:crypto';
import { realpathSync } from 'node:fs';
import fs from 'node:fs/promises';
import { join, resolve } from 'node:path';

/** Two paths lead to one document when their keys are equal. */
export function documentKey(path: string): string {
  return realPathOf(resolve(path)).replace(/\/+$/, '').normalize('NFC').toLowerCase();
}

export function sameDocument(a: unknown, b: string): boolean {
  return typeof a === 'string' && a !== '' && documentKey(a) === documentKey(b);
}

/**
 * Where everything kept about a document lies. The name comes from the path as it is spelled, not from its
 * key: earlier versions, and the agent's scripts, look for it there.
 */
export function documentFolder(path: string, home: string, prefix: string): string {
  const digest = createHash('sha1').update(resolve(path).toLowerCase()).digest('hex');
  return join(home, 'Dolva', 'models', `${prefix}${digest}`);
}

/** What the picture of a view is called: letters of all languages stay, so that no two views share a file. */
export const viewPictureName = (view: string): string =>
  `${view.normalize('NFC').replace(/[^\p{L}\p{N}_-]+/gu, '_')}.png`;

const FRESH_MS = 1000;
const MOST_KNOWN = 10_000;

/** Real paths, with the time in ms when each was looked up. */
const known = new Map<string, { readonly real: string; readonly at: number }>();
/** When the one lookup in the background began. */
let lookupSince: number | null = null;

/**
 * Follows links. The first lookup of a path makes the whole app wait, for a server that is out of reach as long as a
 * minute. So known paths are looked up again in the background, and while that gets no answer, new ones stay as they are.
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
  if (known.size >= MOST_KNOWN) known.clear();
  known.set(path, { real, at: Date.now() });
  return real;
}
