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
/** Time in ms to wait for virus scanners, which may lock new programs. */
const HELD_MS = 30_000;

/** `files` contains the path and size of each file, in the order of their contents in the archive. */
const { id, files } = JSON.parse(getAsset('list', 'utf8'));

function cacheFolder() {
  const { env, platform } = process;
  if (platform === 'darwin') return join(homedir(), 'Library', 'Caches');
  if (platform === 'win32') return env.LOCALAPPDATA ?? join(homedir(), 'AppData', 'Local');
  return env.XDG_CACHE_HOME || join(homedir(), '.cache');
}

export const parent = join(cacheFolder(), 'Dolva', 'app');
/**
 * Folder with the unpacked files of the app. Native modules and worker threads can't run from inside the
 * program file.
 */
export const appFolder = join(parent, id);

function isWhole() {
  return files.every(
    ([path, size]) => statSync(join(appFolder, path), { throwIfNoEntry: false })?.size === size,
  );
}

/**
 * Throws if programs can't run from this folder. Some administrators forbid this for the disk with the home
 * folders.
 */
function assertPrograms() {
  try {
    accessSync(join(appFolder, 'run.cjs'), constants.X_OK);
  } catch {
    throw new Error(
      `This computer doesn’t allow programs to run from ${parent}. Set XDG_CACHE_HOME to a folder that allows it.`,
    );
  }
}

export function layOut() {
  // The files already exist after the first start, unless they were deleted since.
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
      // Executable, because some of the files are programs.
      writeFileSync(target, contents.subarray(start, start + size), { mode: 0o700 });
      start += size;
    }
    // Another instance may have unpacked the files in the meantime and be using them.
    if (existsSync(appFolder) && !isWhole()) rmSync(appFolder, { recursive: true, maxRetries: 10 });
    moveOverSync(fresh, appFolder, { patienceMs: HELD_MS, isSettled: isWhole });
  } catch (error) {
    rmSync(fresh, { recursive: true, force: true, maxRetries: 10 });
    if (!isWhole()) throw error;
  }
}

/**
 * Regularly marks the files of this version as in use, and deletes those of versions that haven't been used
 * for a week.
 */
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
