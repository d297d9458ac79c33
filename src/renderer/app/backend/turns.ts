/** Answers whether what the asker worked for still goes on. */
export type StillCurrent = () => boolean;

/**
 * Tells the answers that come too late. Whoever waits takes `current` before and asks it afterwards; it says
 * no once `next` was called, as at a sign-out.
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
