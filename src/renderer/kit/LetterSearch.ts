/** Time in ms after which a letter begins a new search. */
const PAUSE_MS = 1000;

/** Finds entries of a list by their first letters, as a drop-down list does. */
export class LetterSearch {
  #letters = '';
  #typedAt = Number.NEGATIVE_INFINITY;

  /** Whether letters were typed a moment ago. A space then belongs to the search. */
  get isRunning(): boolean {
    return Date.now() - this.#typedAt < PAUSE_MS;
  }

  /**
   * Returns the index of the matching entry, or −1. Typing the same letter again finds the next entry that
   * begins with it.
   */
  find(letter: string, names: readonly string[], current: number): number {
    this.#letters = (this.isRunning ? this.#letters : '') + letter.toLowerCase();
    this.#typedAt = Date.now();
    const isRepeated = [...this.#letters].every((typed) => typed === this.#letters[0]);
    const wanted = isRepeated ? letter.toLowerCase() : this.#letters;
    const first = Math.max(0, isRepeated ? current + 1 : current);
    const order = names.map((_, step) => (first + step) % names.length);
    return order.find((at) => names[at]?.trim().toLowerCase().startsWith(wanted)) ?? -1;
  }
}
