import fs from 'node:fs';

const HELD: ReadonlySet<unknown> = new Set(['EPERM', 'EACCES', 'EBUSY']);
const PAUSE_MS = 100;

/**
 * Whether an error may mean that another program has the file open. Windows then refuses to read, move
 * or replace it.
 */
export const isHeld = (error: unknown): boolean => HELD.has((error as NodeJS.ErrnoException).code);

interface Patience {
  readonly patienceMs?: number;
  /** Called after each failure. Returns true if further attempts would be useless. */
  readonly isSettled?: () => boolean;
}

/**
 * Runs an operation on a file. On Windows, virus scanners and backups may briefly lock files, so this retries
 * for 2 s by default. Blocks the thread in the meantime.
 */
export function retryWhileHeldSync<Result>(
  operation: () => Result,
  { patienceMs = 2000, isSettled = () => false }: Patience = {},
): Result {
  const end = Date.now() + patienceMs;
  for (;;) {
    try {
      return operation();
    } catch (error) {
      if (!isHeld(error) || Date.now() > end || isSettled()) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
    }
  }
}

/** Moves a file or folder, and replaces an existing file. Retries like `retryWhileHeldSync`. */
export function moveOverSync(from: string, to: string, patience?: Patience): void {
  retryWhileHeldSync(() => fs.renameSync(from, to), patience);
}
