import { stat } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';

/**
 * Questions without an answer yet, keyed by path. Each holds one of Node's few threads until the system gives up, which
 * takes minutes for a server that is out of reach. So there is never a second one for the same path.
 */
const asked = new Map<string, Promise<boolean>>();

/** Returns whether the disk or server says within this time what is at a path, even if that is nothing. */
export function answersWithin(path: string, ms: number): Promise<boolean> {
  let answer = asked.get(path);
  if (!answer) {
    const settle = () => {
      asked.delete(path);
      return true;
    };
    answer = stat(path).then(settle, settle);
    asked.set(path, answer);
  }
  return Promise.race([answer, wait(ms, false, { ref: false })]);
}
