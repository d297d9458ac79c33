import type { RunEvent } from '../../shared/protocol/frames';

/** Measures a run's working time: the clock stands while a question says that it pauses it. */
export class RunClock {
  readonly #startedAt: number;
  #pausedMs = 0;
  #pausedSince: number | null = null;

  constructor(startedAt: string) {
    this.#startedAt = Date.parse(startedAt);
  }

  get durationMs(): number {
    const now = this.#pausedSince ?? Date.now();
    return Math.max(0, now - this.#startedAt - this.#pausedMs);
  }

  follow(event: RunEvent): void {
    if (event.type === 'user.question' && event.pauses_clock) this.#pausedSince ??= Date.now();
    if (event.type === 'user.answered' && this.#pausedSince !== null) {
      this.#pausedMs += Date.now() - this.#pausedSince;
      this.#pausedSince = null;
    }
  }
}
