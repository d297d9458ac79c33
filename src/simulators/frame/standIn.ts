import { existsSync, readFileSync, statSync } from 'node:fs';

/**
 * Whether a file may be replaced by a simulated one, all of which start with the same bytes. This protects
 * real projects on which someone tries the app.
 */
export function isReplaceable(path: string, beginning: Buffer): boolean {
  if (!existsSync(path)) return true;
  // Real files can have several gigabytes.
  if (statSync(path).size > 4096) return false;
  const content = readFileSync(path);
  return content.length === 0 || content.subarray(0, beginning.length).equals(beginning);
}
