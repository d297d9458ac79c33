import { join } from 'node:path';

/** Replaces a leading "~" by the user's home folder. Accepts both path separators. */
export function expandHome(path: string, home: string): string {
  return /^~(?:$|[/\\])/.test(path) ? join(home, path.slice(1)) : path;
}
