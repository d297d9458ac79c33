import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { root } from './setup.mjs';

/**
 * Returns the paths of all tracked and new files, or null if Git can't list them. The sources may come from a
 * ZIP file or belong to another user, and Git may not be installed.
 */
export function projectFiles(folder = root) {
  try {
    const list = execFileSync('git', ['ls-files', '-z', '--cached', '--others', '--exclude-standard'], {
      cwd: folder,
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
      maxBuffer: 64 * 1024 * 1024,
    });
    const paths = new Set(list.split('\0').filter((path) => path !== '' && existsSync(join(folder, path))));
    // The list is empty if another repository contains this folder and ignores it.
    return paths.size > 0 ? [...paths] : null;
  } catch {
    return null;
  }
}

/** Names of devices on Windows. They are also reserved with an extension. */
const DEVICE = /^(?:con|prn|aux|nul|com[1-9]|lpt[1-9])(?:\.|$)/i;
// biome-ignore lint/suspicious/noControlCharactersInRegex: Windows refuses them in names.
const REFUSED_CHARACTERS = /[<>:"|?*\\\u0000-\u001f]/;

/** Whether Windows can store a path whose folders are separated by slashes. */
const fitsWindows = (path) =>
  path
    .split('/')
    .every((name) => !REFUSED_CHARACTERS.test(name) && !/[. ]$/.test(name) && !DEVICE.test(name));

/**
 * Reports names that Windows can't store, because Git for Windows then checks out no file at all. Also reports
 * files in the same folder whose names differ only in letter case, and modules that differ only in letter case
 * and extension: Windows and macOS ignore the case, so an import would find the wrong module. Returns whether
 * there are none.
 */
export function checkFileNames(paths) {
  const seen = new Map();
  const complaints = [];
  for (const path of paths) {
    if (!fitsWindows(path))
      complaints.push(`Windows can’t store the name ${JSON.stringify(path)}. Rename it.`);
    const key = path.replace(/\.tsx?$/, '').toLowerCase();
    const other = seen.get(key);
    if (other) complaints.push(`${path} and ${other} have the same name on Windows and macOS. Rename one.`);
    seen.set(key, path);
  }
  for (const complaint of complaints) console.error(complaint);
  return complaints.length === 0;
}
