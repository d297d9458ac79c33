const HIDDEN = new Set(['.ds_store', 'thumbs.db', 'desktop.ini']);
const IGNORED = new Set(['.git', 'node_modules', '.ds_store', 'thumbs.db']);

/** Whether a name belongs to a temporary or system file, which is never listed. */
export function isHiddenName(name: string): boolean {
  return name.startsWith('~$') || HIDDEN.has(name.toLowerCase());
}

/**
 * Whether changes to an item are ignored, because it changes often and isn't of interest. Such folders are
 * still listed.
 */
export function isIgnoredName(name: string): boolean {
  const folded = name.toLowerCase();
  return IGNORED.has(folded) || folded.startsWith('~$') || isTemporaryName(name);
}

/** Whether a name belongs to a file that programs such as Word create while they save. It is listed. */
export function isTemporaryName(name: string): boolean {
  return name.toLowerCase().endsWith('.tmp');
}

/**
 * Whether a file name isn't encoded in UTF-8, as on old Linux servers. Node replaces a part of such a name, so that its
 * path leads to nothing.
 */
export const isUndecodable = (name: string): boolean => name.includes('\ufffd');
