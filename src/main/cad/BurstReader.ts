const RETRIES = 3;

/** What has changed in a document and is still to be read, as `ChangedIds` keeps it. */
export interface ChangeQueue<Taken> {
  readonly isEmpty: boolean;
  take(): Taken;
  putBack(taken: Taken): void;
}

interface Reading<Taken> {
  /** One burst of edits is read at once: this long after its last event, but no longer after its first. */
  readonly quietMs: number;
  readonly longestMs: number;
  readonly retryMs: number;
  /** Called once for what is new, whether it can be read or not. */
  readonly onNews?: (taken: Taken) => void;
  readonly isReady: () => boolean;
  readonly read: (taken: Taken) => Promise<void>;
  /** The program answers again some day; until then the changes wait. */
  readonly isAway: (error: unknown) => boolean;
  /** Called after a failed reading that is tried again: whether the changes wait until the program answers. */
  readonly onFailed: (isWaiting: boolean) => void;
  /** Called when the changes could not be read and are not tried again. */
  readonly onGivenUp: () => void;
}

/** Reads what changes in a document while somebody works there: never too often, and never twice at a time. */
export class BurstReader<Taken> {
  #firstNewsAt = 0;
  #failures = 0;
  #hasNews = false;
  #isReading = false;
  #isStopped = false;
  #timer: NodeJS.Timeout | undefined;

  constructor(
    private readonly waiting: ChangeQueue<Taken>,
    private readonly reading: Reading<Taken>,
  ) {}

  /** Something was added to what waits. */
  noteNews(delay?: number): void {
    this.#hasNews = true;
    this.#arm(delay);
  }

  stop(): void {
    this.#isStopped = true;
    clearTimeout(this.#timer);
  }

  #arm(delay?: number): void {
    if (this.#isStopped) return;
    const { quietMs, longestMs } = this.reading;
    const now = Date.now();
    if (this.#firstNewsAt === 0) this.#firstNewsAt = now;
    const rest = Math.min(quietMs, longestMs - (now - this.#firstNewsAt));
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.#flush(), delay ?? Math.max(0, rest)).unref();
  }

  async #flush(): Promise<void> {
    this.#timer = undefined;
    if (this.#isStopped || this.#isReading) return;
    const { waiting, reading } = this;
    if (waiting.isEmpty) {
      this.#firstNewsAt = 0;
      return;
    }
    const taken = waiting.take();
    if (this.#hasNews) {
      this.#hasNews = false;
      reading.onNews?.(taken);
    }
    if (!reading.isReady()) {
      waiting.putBack(taken);
      this.#arm(reading.retryMs);
      return;
    }
    this.#firstNewsAt = 0;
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
        this.#arm(reading.retryMs);
      } else {
        this.#failures = 0;
        reading.onGivenUp();
      }
    } finally {
      this.#isReading = false;
    }
    if (!waiting.isEmpty && !this.#timer) this.#arm();
  }
}
