import fs from 'node:fs';

const HELD: ReadonlySet<unknown> = new Set(['EPERM', 'EACCES', 'EBUSY']);
const PAUSE_MS = 100;

/** Whether somebody else may have a file open: Windows then refuses to move or replace it. */
export const isHeld = (error: unknown): boolean => HELD.has((error as NodeJS.ErrnoException).code);

interface Patience {
  readonly patienceMs?: number;
  /** Called after each failure. Returns whether another try would be in vain. */
  readonly isSettled?: () => boolean;
}

/**
 * Moves a file or folder, also over another file. Virus scanners and backups hold new files for a moment on Windows, so
 * it is tried again for a while, 2 s by default. Blocks the thread meanwhile.
 */
export function moveOverSync(
  from: string,
  to: string,
  { patienceMs = 2000, isSettled = () => false }: Patience = {},
): void {
  const end = Date.now() + patienceMs;
  for (;;) {
    try {
      fs.renameSync(from, to);
      return;
    } catch (error) {
      if (!isHeld(error) || Date.now() > end || isSettled()) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
    }
  }
}
