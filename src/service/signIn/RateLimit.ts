import { ServiceFailure } from '../failure';

/** Limits the number of requests of the same kind within a sliding time window. */
export class RateLimit {
  readonly #taken = new Map<string, number[]>();

  constructor(
    readonly count: number,
    readonly windowMs: number,
  ) {}

  /** Counts a request with this key. Throws if there were too many. */
  take(key: string): void {
    const now = Date.now();
    for (const [name, times] of this.#taken) {
      const recent = times.filter((time) => time > now - this.windowMs);
      if (recent.length > 0) this.#taken.set(name, recent);
      else this.#taken.delete(name);
    }
    const times = this.#taken.get(key) ?? [];
    const [first = now] = times;
    if (times.length >= this.count) {
      const wait = Math.ceil((first + this.windowMs - now) / 1000);
      throw new ServiceFailure(429, 'too_many_requests', `Too many attempts. Try again in ${wait}s.`, wait);
    }
    this.#taken.set(key, [...times, now]);
  }
}
