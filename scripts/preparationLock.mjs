import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

/** Maximum duration of a preparation in ms. Afterwards, its process id may belong to another program. */
const LIMIT_MS = 30 * 60_000;

/**
 * Ensures that only one process at a time installs or builds in a folder, and waits for another one that does.
 * Resolves with the function that releases the lock.
 */
export async function lockPreparation(folder) {
  const path = join(folder, '.cache/preparing');
  for (let isAnnounced = false; ; await wait(100)) {
    try {
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(path, `${process.pid}`, { flag: 'wx' });
      break;
    } catch ({ code }) {
      // The preparation itself reports why it can't write to the folder.
      if (code !== 'EEXIST') return () => {};
    }
    if (!isHeld(path)) {
      rmSync(path, { force: true });
    } else if (!isAnnounced) {
      console.log('Another start is installing or building Dolva. Waiting until it is done …');
      isAnnounced = true;
    }
  }
  const release = () => {
    process.off('exit', release);
    rmSync(path, { force: true });
  };
  process.on('exit', release);
  return release;
}

/** Whether the process that has written the file is still preparing. */
function isHeld(path) {
  try {
    return Date.now() - statSync(path).mtimeMs < LIMIT_MS && process.kill(Number(readFileSync(path)), 0);
  } catch ({ code }) {
    // The process of another user can't be signalled, and the file may have been deleted just now.
    return code !== 'ESRCH';
  }
}
