/** Returns whether the turn in which the work began is still the current one. */
export type StillCurrent = () => boolean;

/**
 * Detects stale responses. Get a check from `current` before waiting, and call it afterwards: it returns
 * false if `next` was called in the meantime, for example by a sign-out.
 */
export class Turns {
  #turn = 0;

  readonly current = (): StillCurrent => {
    const began = this.#turn;
    return () => began === this.#turn;
  };

  readonly next = (): void => {
    this.#turn++;
  };
}
