import { createHash } from 'node:crypto';
import { realpathSync } from 'node:fs';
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

function realPathOf(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return path;
  }
}
