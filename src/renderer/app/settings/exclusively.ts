const queues = new Map<string, Promise<unknown>>();

/**
 * Runs `work` exclusively: work with the same name never runs at the same time, even in other windows of the
 * app.
 */
export function exclusively<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  const locks = globalThis.navigator?.locks;
  if (locks) return locks.request(`dolva:${name}`, work);
  const before = queues.get(name) ?? Promise.resolve();
  const result = before.then(work, work);
  queues.set(name, result);
  return result;
}
