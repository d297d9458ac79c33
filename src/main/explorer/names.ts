const HIDDEN = new Set(['.ds_store', 'thumbs.db', 'desktop.ini']);
const IGNORED = new Set(['.git', 'node_modules', '.ds_store', 'thumbs.db']);

/** Begins the names of copies on their way; the process that makes them follows. */
export const COPYING = '.dolva-copy-';

/** Traces of programs, which are never listed. */
export function isHiddenName(name: string): boolean {
  return name.startsWith('~$') || name.startsWith(COPYING) || HIDDEN.has(name.toLowerCase());
}

/** What changes all the time and interests nobody. Such folders are listed all the same. */
export function isIgnoredName(name: string): boolean {
  const folded = name.toLowerCase();
  return IGNORED.has(folded) || folded.startsWith('~$') || folded.endsWith('.tmp');
}
