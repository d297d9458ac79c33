import { BridgeError, isAnswerLost } from './bridgeRequest';
import { pause } from './SharedOpenings';

/** The pauses before each further try, in which a program gets over whatever took the answer. */
const AGAIN_MS = [300, 1000, 3000];
const LOOK_MS = 300;
const LOOKS = 10;

/**
 * Sends a change that carries a key. When its answer gets lost it is asked for once more: a program that has done it
 * already then only says so. Throws the first loss when nothing is heard after all.
 */
export async function sendWithKey<Reply>(send: (isAgain: boolean) => Promise<Reply>): Promise<Reply> {
  try {
    return await send(false);
  } catch (lost) {
    if (!isAnswerLost(lost)) throw lost;
    for (const ms of AGAIN_MS) {
      await pause(ms);
      try {
        return await send(true);
      } catch (error) {
        if (isTold(error)) throw error;
      }
    }
    throw lost;
  }
}

/** It says something of the change, not only of the moment. */
const isTold = (error: unknown): boolean =>
  !(error instanceof BridgeError) || (error.status !== 0 && error.status !== 503 && error.code !== 'dialog');

/**
 * Whether something was done whose answer got lost, as the document itself shows. `look` answers null while it can't
 * tell; so does this when it never could.
 */
export async function lookWhetherDone(look: () => Promise<boolean | null>): Promise<boolean | null> {
  let last: boolean | null = null;
  for (let looks = 0; looks < LOOKS; looks += 1) {
    await pause(LOOK_MS);
    last = await look().catch(() => null);
    if (last) return true;
  }
  return last;
}
