const queues = new Map<string, Promise<unknown>>();

/** Runs `work` when no other window of the app is doing work of the same name. */
export function exclusively<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
  const locks = globalThis.navigator?.locks;
  if (locks) return locks.request(`dolva:${name}`, work);
  const before = queues.get(name) ?? Promise.resolve();
  const result = before.then(work, work);
  queues.set(name, result);
  return result;
}
