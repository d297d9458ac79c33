import type { Stop } from '../../../shared/lifecycle';

const FIRST_PAUSE_MS = 2000;
const LONGEST_PAUSE_MS = 30_000;

export interface View {
  /** Compares what is shown with what the program has, each time anew. */
  readonly isBehind: () => boolean;
  /** False while the program must not be asked. Call `look` when that has changed. */
  readonly mayRead: () => boolean;
  /** The session that the view has to catch up with. For another one, reading begins again without a pause. */
  readonly goal: () => string | null;
  /** However it ends, `isBehind` is asked again. Never rejects. */
  readonly read: () => Promise<void>;
}

export interface KeptCurrent {
  /** Call it after everything that may have put the view behind, or that it may have waited for. */
  look(): void;
  readonly end: Stop;
}

/**
 * Reads a view again as long as it is behind its program: at once, then after 2 s and so on up to 30 s, but never sooner
 * than the last reading took.
 */
export function keepCurrent({ isBehind, mayRead, goal, read }: View): KeptCurrent {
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

  function look(): void {
    if (isEnded || isReading) return;
    const wanted = goal();
    if (!isBehind() || wanted !== lastGoal) rest();
    lastGoal = wanted;
    if (timer !== undefined || !isBehind() || !mayRead()) return;
    if (pause === 0) void run();
    else timer = setTimeout(() => void run(), pause);
  }

  async function run(): Promise<void> {
    timer = undefined;
    if (!isBehind() || !mayRead()) return;
    isReading = true;
    const begunAt = Date.now();
    const next = pause === 0 ? FIRST_PAUSE_MS : Math.min(2 * pause, LONGEST_PAUSE_MS);
    await read();
    pause = Math.max(next, Date.now() - begunAt);
    isReading = false;
    look();
  }

  return {
    look,
    end() {
      isEnded = true;
      clearTimeout(timer);
    },
  };
}
