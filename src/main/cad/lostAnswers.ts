import { BridgeError, isAnswerLost } from './bridgeRequest';
import { pause } from './SharedOpenings';

/** After it an answer may be lost, or the program at something long: asking again does no harm, and ends the wait. */
const PATIENCE_MS = 30_000;
/** The pauses before each further try, in which a program gets over whatever took the answer. */
const AGAIN_MS = [300, 1000, 3000] as const;
const LOOK_MS = 300;
const LOOKS = 10;
const LATER_LOOK_MS = 3000;

/**
 * Sends a change that carries a key. When its answer gets lost it is asked for once more: a program that has done it
 * already then only says so. Throws the first loss when nothing is heard after all.
 */
export async function sendWithKey<Reply>(
  send: (timeoutMs: number) => Promise<Reply>,
  longestMs: number,
): Promise<Reply> {
  const until = Date.now() + longestMs;
  try {
    return await send(PATIENCE_MS);
  } catch (lost) {
    if (!isAnswerLost(lost)) throw lost;
    for (let failures = 0; failures < AGAIN_MS.length && Date.now() < until; ) {
      await pause(AGAIN_MS[failures] ?? 0);
      try {
        return await send(PATIENCE_MS);
      } catch (error) {
        if (!(error instanceof BridgeError)) throw error;
        const isOccupied = error.code === 'timeout' || error.code === 'dialog' || error.status === 503;
        if (error.status !== 0 && !isOccupied) throw error;
        // It may be at this very change, or ask its user something about it.
        if (!isOccupied) failures += 1;
      }
    }
    throw lost;
  }
}

/**
 * Sends a change that must not be asked for twice, such as an undo. Null when its answer got lost, or doesn't come, but
 * the document itself shows that it was done; `look` answers null where that can't be seen.
 */
export async function sendWithoutRepeat<Reply>(
  program: string,
  send: () => Promise<Reply>,
  look: () => Promise<boolean | null>,
): Promise<Reply | null> {
  const wait = new AbortController();
  const seen = async () => {
    await pause(PATIENCE_MS, wait.signal);
    while (!wait.signal.aborted && !(await look().catch(() => null))) {
      await pause(LATER_LOOK_MS, wait.signal);
    }
    return null;
  };
  try {
    return await Promise.race([send(), seen()]);
  } catch (error) {
    if (!isAnswerLost(error)) throw error;
    const isDone = await lookWhetherDone(look);
    if (isDone) return null;
    if (isDone === null) throw error;
    throw new BridgeError('not_received', 0, `${program} did not get the request. Try again.`);
  } finally {
    wait.abort();
  }
}

async function lookWhetherDone(look: () => Promise<boolean | null>): Promise<boolean | null> {
  let last: boolean | null = null;
  for (let looks = 0; looks < LOOKS; looks += 1) {
    await pause(LOOK_MS);
    last = await look().catch(() => null);
    if (last) return true;
  }
  return last;
}
