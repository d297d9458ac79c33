import { stat } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';

/**
 * Pending queries, keyed by path. Each occupies one of Node's few threads until the system gives up, which
 * takes minutes for an unreachable server. So there is never more than one query for the same path.
 */
const asked = new Map<string, Promise<boolean>>();

/** Whether the disk or server of a path responds within this time, even if nothing exists at the path. */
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
