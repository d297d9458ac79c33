import { pause } from '../pause';
import { BridgeError, isAnswerLost } from './bridgeRequest';

/**
 * Time in ms to wait for a response. After that, the change is sent again or the document is checked for it,
 * because the response may be lost. Both are harmless if the program is only busy.
 */
const RESPONSE_TIMEOUT_MS = 30_000;
/** Delays in ms before each retry, so that the program can recover from what caused the loss. */
const RETRY_DELAYS_MS = [300, 1000, 3000] as const;
const CHECK_MS = 300;
const MAX_CHECKS = 10;
const LATER_CHECK_MS = 3000;

/**
 * Sends a change that has a key. If the response is lost, the change is sent again: the key keeps the program
 * from applying it twice. Throws the first error if no response arrives in the end.
 */
export async function sendWithKey<Reply>(
  send: (timeoutMs: number) => Promise<Reply>,
  longestMs: number,
): Promise<Reply> {
  const until = Date.now() + longestMs;
  try {
    return await send(RESPONSE_TIMEOUT_MS);
  } catch (lost) {
    if (!isAnswerLost(lost)) throw lost;
    let failures = 0;
    while (failures < RETRY_DELAYS_MS.length && Date.now() < until) {
      await pause(RETRY_DELAYS_MS[failures] ?? 0);
      try {
        return await send(RESPONSE_TIMEOUT_MS);
      } catch (error) {
        if (!(error instanceof BridgeError)) throw error;
        const isOccupied = error.code === 'timeout' || error.code === 'dialog' || error.status === 503;
        if (error.status !== 0 && !isOccupied) throw error;
        // Doesn't count as a failure: the program may still be applying this change, or asking the user about
        // it.
        if (!isOccupied) failures += 1;
      }
    }
    throw lost;
  }
}

/**
 * Sends a change that must not be sent twice, such as an undo. Returns null if no response arrives but the
 * document shows that the change was made. `isDone` returns null if the document can't show that.
 */
export async function sendWithoutRepeat<Reply>(
  program: string,
  send: () => Promise<Reply>,
  isDone: () => Promise<boolean | null>,
): Promise<Reply | null> {
  const wait = new AbortController();
  const seen = async () => {
    await pause(RESPONSE_TIMEOUT_MS, wait.signal);
    while (!wait.signal.aborted && !(await isDone().catch(() => null))) {
      await pause(LATER_CHECK_MS, wait.signal);
    }
    return null;
  };
  try {
    return await Promise.race([send(), seen()]);
  } catch (error) {
    if (!isAnswerLost(error)) throw error;
    const wasDone = await checkIfDone(isDone);
    if (wasDone) return null;
    if (wasDone === null) throw error;
    throw new BridgeError('not_received', 0, `${program} did not get the request. Try again.`);
  } finally {
    wait.abort();
  }
}

async function checkIfDone(isDone: () => Promise<boolean | null>): Promise<boolean | null> {
  let last: boolean | null = null;
  for (let checks = 0; checks < MAX_CHECKS; checks += 1) {
    await pause(CHECK_MS);
    last = await isDone().catch(() => null);
    if (last) return true;
  }
  return last;
}
