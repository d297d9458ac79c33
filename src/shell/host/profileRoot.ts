import { createHash } from 'node:crypto';
import { closeSync, lstatSync, openSync, readlinkSync, readSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';

/**
 * Returns the folder for the browser's profiles. A browser that was installed as a snap can't write to hidden
 * folders in the home folder, which is where the app stores its data on Linux. It can only write to the
 * folder of its snap.
 */
export function profileRoot(program: string, home: string, userData: string): string {
  const name = snapNameOf(program);
  if (name === null) return userData;
  const digest = createHash('sha1').update(userData).digest('hex').slice(0, 16);
  return join(home, 'snap', name, 'common', `dolva-${digest}`);
}

/**
 * Returns the name of the snap that contains a program, or null. Ubuntu's `chromium-browser` is a script that
 * starts a snap.
 */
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
