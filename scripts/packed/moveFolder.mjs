import { renameSync } from 'node:fs';

const HELD_MS = 30_000;
const PAUSE_MS = 250;
const HELD = new Set(['EPERM', 'EACCES', 'EBUSY']);

/**
 * Moves a folder with new files. Windows refuses that while a virus scanner reads one of them, which takes seconds, so
 * it is tried again until `isDone` returns true: another start of the app may have been faster.
 */
export function moveFolder(from, to, isDone, platform = process.platform) {
  const end = Date.now() + HELD_MS;
  for (;;) {
    try {
      return renameSync(from, to);
    } catch (error) {
      if (platform !== 'win32' || !HELD.has(error.code) || Date.now() > end || isDone()) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
    }
  }
}
