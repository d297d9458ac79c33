import type { RunEvent } from '../../shared/protocol/frames';

/**
 * Measures the working time of a run. The clock is paused while the user answers a question that requests
 * this.
 */
export class RunClock {
  readonly #startedAt = performance.now();
  #pausedMs = 0;
  #pausedSince: number | null = null;

  get durationMs(): number {
    const now = this.#pausedSince ?? performance.now();
    return Math.round(now - this.#startedAt - this.#pausedMs);
  }

  follow(event: RunEvent): void {
    if (event.type === 'user.question' && event.pauses_clock) this.#pausedSince ??= performance.now();
    if (event.type === 'user.answered' && this.#pausedSince !== null) {
      this.#pausedMs += performance.now() - this.#pausedSince;
      this.#pausedSince = null;
    }
  }
}
