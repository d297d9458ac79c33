import type { StoreApi } from 'zustand/vanilla';

/** Waits until the state of a tab meets a condition. Returns false if `maxMs` is given and over first. */
export function becomes<State>(
  store: Pick<StoreApi<State>, 'getState' | 'subscribe'>,
  isMet: (state: State) => boolean,
  maxMs?: number,
): Promise<boolean> {
  return new Promise((resolve) => {
    const check = () => isMet(store.getState()) && end(true);
    const stop = store.subscribe(check);
    const timer = maxMs === undefined ? undefined : setTimeout(() => end(false), maxMs);
    function end(result: boolean): void {
      stop();
      clearTimeout(timer);
      resolve(result);
    }
    check();
  });
}
