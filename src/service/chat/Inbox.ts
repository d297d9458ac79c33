import { Notice } from '../../shared/lifecycle';

/** Queues items until they are requested, in the order of their arrival. */
export class Inbox<Item> {
  readonly #items: Item[] = [];
  /** Emitted when an item arrives, a time limit passes, or the inbox is closed. */
  readonly #stirred = new Notice();
  #closed: Error | null = null;

  put(item: Item): void {
    this.#items.push(item);
    this.#stirred.emit();
  }

  /** Rejects all current and future requests for items with this reason. */
  close(reason: Error): void {
    this.#closed = reason;
    this.#stirred.emit();
  }

  /** Returns the first item that matches, and waits for it if necessary. */
  async next<Found extends Item>(fits: (item: Item) => item is Found): Promise<Found> {
    for (;;) {
      const found = this.#take(fits);
      if (found !== undefined) return found;
      await this.#stir();
    }
  }

  /** Returns the first item that matches, or null if none arrives within the time limit. */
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
