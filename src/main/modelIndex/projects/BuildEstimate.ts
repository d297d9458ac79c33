/** Time in seconds for which a build must run before its speed is known well enough. */
const MIN_SECONDS = 2;

/** Estimates how long a build will still take. */
export class BuildEstimate {
  #first: { readonly at: number; readonly done: number } | null = null;

  /** Returns the remaining time in seconds, or null if it can't be estimated yet. */
  secondsLeft(done: number, total: number): number | null {
    const now = performance.now();
    // An interrupted build doesn't begin at 0.
    this.#first ??= { at: now, done };
    const seconds = (now - this.#first.at) / 1000;
    const count = done - this.#first.done;
    if (seconds <= MIN_SECONDS || count <= 0) return null;
    return Math.max(0, Math.round(((total - done) * seconds) / count));
  }
}
