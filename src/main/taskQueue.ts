export type TaskQueue = <Result>(task: () => Promise<Result>) => Promise<Result>;

/**
 * Runs tasks in the order in which they come, one at a time or as many as told; one that fails does not stop
 * the next.
 */
export function createTaskQueue(atOnce = 1): TaskQueue {
  const waiting: (() => void)[] = [];
  let running = 0;
  return async (task) => {
    if (running < atOnce) running += 1;
    else await new Promise<void>((resolve) => waiting.push(resolve));
    try {
      return await task();
    } finally {
      const next = waiting.shift();
      if (next) next();
      else running -= 1;
    }
  };
}
