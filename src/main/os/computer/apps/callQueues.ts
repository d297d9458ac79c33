import { ToolError } from '../../toolError';

const PATIENCE_MS = 15_000;

export interface CallQueues {
  /** Runs the calls for one program one after another, in the order in which they arrived. */
  withAppLease<Result>(key: string, app: string, task: () => Promise<Result>): Promise<Result>;
}

export function createCallQueues(): CallQueues {
  /** Keyed by program. Each promise resolves when the last waiting or running call has ended. */
  const tails = new Map<string, Promise<unknown>>();

  const withAppLease: CallQueues['withAppLease'] = async (key, app, task) => {
    const previous = tails.get(key) ?? Promise.resolve();
    let finish = () => {};
    const finished = new Promise<void>((resolve) => {
      finish = resolve;
    });
    // A call that gives up must not let later calls start before the earlier ones have ended.
    const tail = Promise.all([previous, finished]);
    tails.set(key, tail);
    void tail.then(() => {
      if (tails.get(key) === tail) tails.delete(key);
    });
    try {
      if (await endsInTime(previous)) return await task();
      throw new ToolError('exec_failed', `busy: another call is driving ${app}; retry in a moment`);
    } finally {
      finish();
    }
  };
  return { withAppLease };
}

async function endsInTime(work: Promise<unknown>): Promise<boolean> {
  let patience: NodeJS.Timeout | undefined;
  const late = new Promise<boolean>((resolve) => {
    patience = setTimeout(resolve, PATIENCE_MS, false);
  });
  const isInTime = await Promise.race([work.then(() => true), late]);
  clearTimeout(patience);
  return isInTime;
}
