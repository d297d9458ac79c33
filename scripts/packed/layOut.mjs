import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  mkdtempSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { readdir, rm, stat, utimes } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { getAsset, getRawAsset } from 'node:sea';
import { brotliDecompressSync } from 'node:zlib';
import { moveOverSync } from '../../src/shell/moveOverSync';

const HOUR_MS = 60 * 60_000;
const UNUSED_MS = 7 * 24 * HOUR_MS;
/** Time in ms that virus scanners get for the programs among the new files. */
const HELD_MS = 30_000;

/** `files` has the path and the size of each, in the order in which their contents follow one another. */
const { id, files } = JSON.parse(getAsset('list', 'utf8'));

function cacheFolder() {
  const { env, platform } = process;
  if (platform === 'darwin') return join(homedir(), 'Library', 'Caches');
  if (platform === 'win32') return env.LOCALAPPDATA ?? join(homedir(), 'AppData', 'Local');
  return env.XDG_CACHE_HOME || join(homedir(), '.cache');
}

export const parent = join(cacheFolder(), 'Dolva', 'app');
/** The app's files: native modules and threads can't be run from inside another file. */
export const appFolder = join(parent, id);

function isWhole() {
  return files.every(
    ([path, size]) => statSync(join(appFolder, path), { throwIfNoEntry: false })?.size === size,
  );
}

/** Some administrators let no program run from the disk with the homes. */
function assertPrograms() {
  try {
    accessSync(join(appFolder, 'run.cjs'), constants.X_OK);
  } catch {
    throw new Error(
      `This computer lets no program run from ${parent}. Have XDG_CACHE_HOME name a folder from which one may.`,
    );
  }
}

export function layOut() {
  // From the second start on, unless somebody has tidied up in between.
  if (!isWhole()) writeFiles();
  assertPrograms();
}

function writeFiles() {
  mkdirSync(parent, { recursive: true, mode: 0o700 });
  const fresh = mkdtempSync(`${appFolder}-`);
  try {
    const contents = brotliDecompressSync(getRawAsset('contents'));
    let start = 0;
    for (const [path, size] of files) {
      const target = join(fresh, path);
      mkdirSync(dirname(target), { recursive: true });
      // There are programs among them.
      writeFileSync(target, contents.subarray(start, start + size), { mode: 0o700 });
      start += size;
    }
    // Another start may have been faster, and runs from there.
    if (existsSync(appFolder) && !isWhole()) rmSync(appFolder, { recursive: true, maxRetries: 10 });
    moveOverSync(fresh, appFolder, { patienceMs: HELD_MS, isSettled: isWhole });
  } catch (error) {
    rmSync(fresh, { recursive: true, force: true, maxRetries: 10 });
    if (!isWhole()) throw error;
  }
}

/** Says from time to time that this version's files are in use, and removes those of which nobody says so any more. */
export async function keepTidy() {
  const use = () => utimes(appFolder, new Date(), new Date()).catch(() => {});
  setInterval(use, HOUR_MS).unref();
  await use();
  for (const name of await readdir(parent)) {
    const folder = join(parent, name);
    const { mtimeMs } = await stat(folder);
    if (Date.now() - mtimeMs > UNUSED_MS) await rm(folder, { recursive: true, force: true });
  }
}
