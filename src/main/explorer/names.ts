const HIDDEN = new Set(['.ds_store', 'thumbs.db', 'desktop.ini']);
const IGNORED = new Set(['.git', 'node_modules', '.ds_store', 'thumbs.db']);

/** Traces of other programs, which are never listed. */
export function isHiddenName(name: string): boolean {
  return name.startsWith('~$') || HIDDEN.has(name.toLowerCase());
}

/** What changes all the time and interests nobody. Such folders are listed all the same. */
export function isIgnoredName(name: string): boolean {
  const folded = name.toLowerCase();
  return IGNORED.has(folded) || folded.startsWith('~$') || folded.endsWith('.tmp');
}
