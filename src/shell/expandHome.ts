import { join } from 'node:path';

/** A leading "~" stands for the user's home folder, whichever separator follows it. */
export function expandHome(path: string, home: string): string {
  return /^~(?:$|[/\\])/.test(path) ? join(home, path.slice(1)) : path;
}
