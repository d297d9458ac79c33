import { pause } from '../../cad/pause';
import type { PrepareRequest } from '../../cad/prepareRequest';
import { isProgramOccupied } from '../../cad/requests/bridgeRequest';

const LIMIT_MS = 180_000;
const RETRY_MS = 2000;

/** Sends a request to Rhino, at once or when Rhino is free. */
export type AskRhino = <Reply>(ask: () => Promise<Reply>) => Promise<Reply>;

/**
 * Returns a function that repeats a request while Rhino is busy, for up to three minutes, and reports what it
 * waits for.
 */
export function waitUntilFree({
  progress,
  signal,
}: Pick<PrepareRequest, 'progress'> & Partial<PrepareRequest>): AskRhino {
  return async (ask) => {
    const began = Date.now();
    for (;;) {
      try {
        return await ask();
      } catch (error) {
        if (!isProgramOccupied(error) || Date.now() - began > LIMIT_MS) throw error;
        progress(`Waiting for Rhino… ${error instanceof Error ? error.message : ''}`.trimEnd());
        await pause(RETRY_MS, signal);
        signal?.throwIfAborted();
      }
    }
  };
}
