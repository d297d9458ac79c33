import { pause } from './pause';

const RETRY_AFTER_MS = [2_000, 5_000, 15_000, 30_000];

export interface SharedLoad {
  /** Starts loading, or waits for the running load. Never rejects: `take` is only called after a success. */
  load(): Promise<void>;
  /** Cancels the running load and ignores its response. */
  forget(): void;
}

/** Loads a list or catalogue from the service, and retries a few times before it gives up. */
export function sharedLoad<Answer>(read: () => Promise<Answer>, take: (answer: Answer) => void): SharedLoad {
  let running: { readonly done: Promise<void>; readonly stop: AbortController } | null = null;

  async function attempt({ signal }: AbortController): Promise<void> {
    for (const wait of [...RETRY_AFTER_MS, null]) {
      const answer = await read().then(
        (value) => ({ value }),
        () => null,
      );
      if (signal.aborted) return;
      if (answer) {
        take(answer.value);
        return;
      }
      if (wait !== null) await pause(wait, signal);
      if (signal.aborted) return;
    }
  }

  return {
    load() {
      if (!running) {
        const stop = new AbortController();
        const load = { stop, done: attempt(stop) };
        running = load;
        void load.done.finally(() => {
          if (running === load) running = null;
        });
      }
      return running.done;
    },
    forget() {
      running?.stop.abort();
      running = null;
    },
  };
}
