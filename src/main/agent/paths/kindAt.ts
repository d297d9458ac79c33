import { statSync } from 'node:fs';

/** Returns null if nothing can be reached at the path. */
export function kindAt(path: string): 'file' | 'folder' | 'other' | null {
  try {
    const stat = statSync(path);
    if (stat.isDirectory()) return 'folder';
    return stat.isFile() ? 'file' : 'other';
  } catch {
    return null;
  }
}
