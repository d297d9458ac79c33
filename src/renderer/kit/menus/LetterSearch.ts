import { foldedText } from '../../../shared/foldedText';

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

  /** Begins a new search with the next letter. */
  clear(): void {
    this.#typedAt = Number.NEGATIVE_INFINITY;
  }

  /**
   * Returns the index of the matching entry, or −1. Typing the same letter again finds the next entry that
   * begins with it, unless an entry begins with both, as in "00 Office".
   */
  find(letter: string, names: readonly string[], current: number): number {
    const typed = foldedText(letter);
    this.#letters = (this.isRunning ? this.#letters : '') + typed;
    this.#typedAt = Date.now();
    const beginsWith = (start: string) => (name: string) => foldedText(name.trim()).startsWith(start);
    const isRepeated = [...this.#letters].every((other) => other === typed);
    const isNext = isRepeated && (this.#letters === typed || !names.some(beginsWith(this.#letters)));
    const fits = beginsWith(isNext ? typed : this.#letters);
    const first = Math.max(0, isNext ? current + 1 : current);
    const order = names.map((_, step) => (first + step) % names.length);
    return order.find((at) => fits(names[at] ?? '')) ?? -1;
  }
}
