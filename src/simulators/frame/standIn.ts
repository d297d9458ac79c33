import { existsSync, readFileSync, statSync } from 'node:fs';

/**
 * Whether a stand-in may take the file's place, all of which have the same beginning: whoever tries the app on a
 * real project must not lose it.
 */
export function isReplaceable(path: string, beginning: Buffer): boolean {
  if (!existsSync(path)) return true;
  // Real ones run to gigabytes.
  if (statSync(path).size > 4096) return false;
  const content = readFileSync(path);
  return content.length === 0 || content.subarray(0, beginning.length).equals(beginning);
}
