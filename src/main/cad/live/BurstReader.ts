const RETRIES = 3;

/** Changes in a document that still have to be read, such as `ChangedIds`. */
export interface ChangeQueue<Taken> {
  readonly isEmpty: boolean;
  take(): Taken;
  putBack(taken: Taken): void;
}

interface Reading<Taken> {
  /**
   * Time in ms without further changes after which all changes are read together, but no later than
   * `longestMs` after the first one.
   */
  readonly quietMs: number;
  readonly longestMs: number;
  readonly retryMs: number;
  /** Called once for each group of new changes, even if they can't be read yet. */
  readonly onChanges?: (taken: Taken) => void;
  readonly isReady: () => boolean;
  readonly read: (taken: Taken) => Promise<void>;
  /** Whether the program is only unavailable for now. The changes then wait until it responds again. */
  readonly isAway: (error: unknown) => boolean;
  /**
   * Called after a failed read that will be retried. `isWaiting` is true if the program is unavailable for
   * now.
   */
  readonly onFailed: (isWaiting: boolean) => void;
  /** Called when the changes could not be read and no further attempt is made. */
  readonly onGivenUp: () => void;
}

/** Reads changes of a document in groups while users edit it. Only one read runs at a time. */
export class BurstReader<Taken> {
  #firstChangeAt = 0;
  #failures = 0;
  #hasNewChanges = false;
  #isReading = false;
  #isStopped = false;
  #timer: NodeJS.Timeout | undefined;

  constructor(
    private readonly waiting: ChangeQueue<Taken>,
    private readonly reading: Reading<Taken>,
  ) {}

  /** Schedules a read after changes were added to the queue. */
  scheduleRead(delay?: number): void {
    this.#hasNewChanges = true;
    this.#schedule(delay);
  }

  stop(): void {
    this.#isStopped = true;
    clearTimeout(this.#timer);
  }

  #schedule(delay?: number): void {
    if (this.#isStopped) return;
    const { quietMs, longestMs } = this.reading;
    const now = Date.now();
    if (this.#firstChangeAt === 0) this.#firstChangeAt = now;
    const rest = Math.min(quietMs, longestMs - (now - this.#firstChangeAt));
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.#flush(), delay ?? Math.max(0, rest)).unref();
  }

  async #flush(): Promise<void> {
    this.#timer = undefined;
    if (this.#isStopped || this.#isReading) return;
    const { waiting, reading } = this;
    if (waiting.isEmpty) {
      this.#firstChangeAt = 0;
      return;
    }
    const taken = waiting.take();
    if (this.#hasNewChanges) {
      this.#hasNewChanges = false;
      reading.onChanges?.(taken);
    }
    if (!reading.isReady()) {
      waiting.putBack(taken);
      this.#schedule(reading.retryMs);
      return;
    }
    this.#firstChangeAt = 0;
    this.#isReading = true;
    try {
      await reading.read(taken);
      this.#failures = 0;
    } catch (error) {
      console.warn('[cad] changes not read', error);
      const isAway = reading.isAway(error);
      if (!isAway) this.#failures += 1;
      if (this.#failures <= RETRIES) {
        reading.onFailed(isAway);
        waiting.putBack(taken);
        this.#schedule(reading.retryMs);
      } else {
        this.#failures = 0;
        reading.onGivenUp();
      }
    } finally {
      this.#isReading = false;
    }
    if (!waiting.isEmpty && !this.#timer) this.#schedule();
  }
}
