import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { sha256Of } from '../../node/sha256';
import { answersWithin } from '../../shell/answering';
import { isConnectionLost } from '../files/failures';
import { COPYING } from '../files/names';

/** Returns a short text for the names of copies, which doesn't reveal the id of the computer. */
export const computerMark = (computerId: string): string => sha256Of(computerId).slice(0, 12);

/** Returns the temporary name of a copy, which tells by whom it is written. */
export const unfinishedCopyName = (computer: string): string =>
  `${COPYING}${computer}-${process.pid}-${randomUUID()}.tmp`;

/** Time in ms after which the removal of a copy is tried again. */
const RETRY_MS = 30_000;

/** Removes an incomplete copy. If its server is out of reach, this resolves and tries again until it is back. */
export async function removeCopy(path: string): Promise<void> {
  if (await answersWithin(path)) {
    try {
      await rm(path, { recursive: true, force: true });
      return;
    } catch (error) {
      if (!isConnectionLost(error)) return;
    }
  }
  setTimeout(() => void removeCopy(path), RETRY_MS).unref();
}

/**
 * Removes incomplete copies left by an app that ended while it was copying. On a server, other computers may
 * still be writing theirs, and only this computer knows whether its own processes run.
 */
export async function removeUnfinishedCopies(
  folder: string,
  names: readonly string[],
  computer: string,
): Promise<void> {
  const own = `${COPYING}${computer}-`;
  for (const name of names) {
    const copier = name.startsWith(own) ? Number.parseInt(name.slice(own.length), 10) : 0;
    if (!copier || isRunning(copier)) continue;
    await rm(join(folder, name), { recursive: true, force: true }).catch(() => {});
  }
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    // The process of another user of this computer can't be signalled.
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}
