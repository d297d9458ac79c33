export type TaskQueue = <Result>(task: () => Promise<Result>) => Promise<Result>;

/**
 * Creates a queue that runs tasks in the order in which they were added, at most `atOnce` at a time. A failed
 * task doesn't stop the next one.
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
