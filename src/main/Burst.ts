/**
 * Calls `settled` once after a burst of changes: when no change has come for `quietMs`, and at the latest
 * `latestMs` after the first.
 */
export class Burst {
  #firstAt = 0;
  #timer: NodeJS.Timeout | undefined;

  constructor(
    readonly quietMs: number,
    readonly latestMs: number,
    readonly settled: () => void,
  ) {}

  note(): void {
    const now = Date.now();
    this.#firstAt ||= now;
    clearTimeout(this.#timer);
    const delay = Math.max(0, Math.min(this.quietMs, this.#firstAt + this.latestMs - now));
    this.#timer = setTimeout(() => {
      this.#firstAt = 0;
      this.settled();
    }, delay).unref();
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#firstAt = 0;
  }
}
