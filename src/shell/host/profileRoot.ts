import { createHash } from 'node:crypto';
import { closeSync, lstatSync, openSync, readlinkSync, readSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';

/**
 * Where the browser keeps its profiles. One that was installed as a snap may not write into hidden folders of
 * the home, which is where the app's data lies on Linux; its own folder is open to it.
 */
export function profileRoot(program: string, home: string, userData: string): string {
  const name = snapNameOf(program);
  if (name === null) return userData;
  const digest = createHash('sha1').update(userData).digest('hex').slice(0, 16);
  return join(home, 'snap', name, 'common', `dolva-${digest}`);
}

/** Null for any other program. Ubuntu's own `chromium-browser` is a script that calls the snap. */
function snapNameOf(program: string): string | null {
  const [, name] = /^\/snap\/bin\/([\w-]+)$/.exec(program) ?? [];
  if (name !== undefined) return name;
  try {
    if (lstatSync(program).isSymbolicLink()) {
      return snapNameOf(resolve(dirname(program), readlinkSync(program)));
    }
    const beginning = beginningOf(program);
    return beginning.startsWith('#!') ? (/\/snap\/bin\/([\w-]+)/.exec(beginning)?.[1] ?? null) : null;
  } catch {
    return null;
  }
}

function beginningOf(path: string): string {
  const file = openSync(path, 'r');
  try {
    const bytes = Buffer.alloc(4096);
    return bytes.toString('latin1', 0, readSync(file, bytes));
  } finally {
    closeSync(file);
  }
}
