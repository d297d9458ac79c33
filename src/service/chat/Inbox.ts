import { Notice } from '../../shared/lifecycle';

/** Keeps what arrives until somebody asks for it, in the order in which it came. */
export class Inbox<Item> {
  readonly #items: Item[] = [];
  /** An item came, a time limit passed, or the inbox was closed. */
  readonly #stirred = new Notice();
  #closed: Error | null = null;

  put(item: Item): void {
    this.#items.push(item);
    this.#stirred.emit();
  }

  /** Everybody who waits, or will, fails with the reason. */
  close(reason: Error): void {
    this.#closed = reason;
    this.#stirred.emit();
  }

  /** The first item that fits, which may be here already. */
  async next<Found extends Item>(fits: (item: Item) => item is Found): Promise<Found> {
    for (;;) {
      const found = this.#take(fits);
      if (found !== undefined) return found;
      await this.#stir();
    }
  }

  /** The same; null when none has come after so many milliseconds. */
  async nextWithin<Found extends Item>(
    limitMs: number,
    fits: (item: Item) => item is Found,
  ): Promise<Found | null> {
    let late = false;
    const timer = setTimeout(() => {
      late = true;
      this.#stirred.emit();
    }, limitMs);
    try {
      for (;;) {
        const found = this.#take(fits);
        if (found !== undefined) return found;
        if (late) return null;
        await this.#stir();
      }
    } finally {
      clearTimeout(timer);
    }
  }

  #take<Found extends Item>(fits: (item: Item) => item is Found): Found | undefined {
    if (this.#closed) throw this.#closed;
    const found = this.#items.find(fits);
    if (found !== undefined) this.#items.splice(this.#items.indexOf(found), 1);
    return found;
  }

  #stir(): Promise<void> {
    return new Promise((resolve) => this.#stirred.once(resolve));
  }
}
