import type { Stop } from '../../../shared/lifecycle';

const MIN_PAUSE_MS = 2000;
const MAX_PAUSE_MS = 30_000;

export interface View {
  /**
   * Whether the view lacks changes from its program. Called before every read. For floor plans, this is
   * `isPlanStale` in `followPlan.ts`.
   */
  readonly isStale: () => boolean;
  /** Whether the program may be asked now. `check` must be called when this has changed. */
  readonly mayRead: () => boolean;
  /**
   * Returns the session with which the view must catch up. When it changes, the next read starts without a
   * pause.
   */
  readonly goal: () => string | null;
  /** Reads the view. `isStale` is called again afterwards, whatever the result. Must not reject. */
  readonly read: () => Promise<void>;
}

export interface KeptCurrent {
  /**
   * Checks the view. Must be called after everything that may have made it stale, or for which it may have
   * waited.
   */
  check(): void;
  readonly end: Stop;
}

/**
 * Reads a view again while it is stale: at once, then after pauses that grow from 2 s to 30 s. A pause is never
 * shorter than the last read took.
 */
export function keepCurrent({ isStale, mayRead, goal, read }: View): KeptCurrent {
  let isEnded = false;
  let isReading = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let lastGoal: string | null = null;
  let pause = 0;

  function rest(): void {
    clearTimeout(timer);
    timer = undefined;
    pause = 0;
  }

  function check(): void {
    if (isEnded || isReading) return;
    const wanted = goal();
    if (!isStale() || wanted !== lastGoal) rest();
    lastGoal = wanted;
    if (timer !== undefined || !isStale() || !mayRead()) return;
    if (pause === 0) void run();
    else timer = setTimeout(() => void run(), pause);
  }

  async function run(): Promise<void> {
    timer = undefined;
    if (!isStale() || !mayRead()) return;
    isReading = true;
    const begunAt = Date.now();
    const next = pause === 0 ? MIN_PAUSE_MS : Math.min(2 * pause, MAX_PAUSE_MS);
    await read();
    pause = Math.max(next, Date.now() - begunAt);
    isReading = false;
    check();
  }

  return {
    check,
    end() {
      isEnded = true;
      clearTimeout(timer);
    },
  };
}
