import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { root } from './setup.mjs';

/**
 * Reports modules in the same folder whose names differ only in letter case. Returns whether there are none.
 * Windows and macOS ignore the case, so an import without an extension would find the wrong module.
 */
export function checkFileNames() {
  const seen = new Map();
  let isSound = true;
  for (const top of ['src', 'scripts', 'e2e']) {
    for (const path of readdirSync(join(root, top), { recursive: true })) {
      if (!/\.tsx?$/.test(path)) continue;
      const key = join(top, path)
        .replace(/\.tsx?$/, '')
        .toLowerCase();
      const other = seen.get(key);
      if (other) {
        console.error(
          `${join(top, path)} and ${other} have the same name on Windows and macOS. Rename one of them.`,
        );
        isSound = false;
      }
      seen.set(key, join(top, path));
    }
  }
  return isSound;
}
