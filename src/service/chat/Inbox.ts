import { Notice } from '../../shared/lifecycle';

/** Queues items until they are requested, in the order of their arrival. */
export class Inbox<Item> {
  readonly #items: Item[] = [];
  /** Emitted when an item arrives, a time limit passes, or the inbox is closed. */
  readonly #changed = new Notice();
  #closed: Error | null = null;

  put(item: Item): void {
    this.#items.push(item);
    this.#changed.emit();
  }

  /** Rejects all current and future requests for items with this reason. */
  close(reason: Error): void {
    this.#closed = reason;
    this.#changed.emit();
  }

  /** Returns the first item that matches, and waits for it if necessary. */
  async next<Found extends Item>(matches: (item: Item) => item is Found): Promise<Found> {
    for (;;) {
      const found = this.#take(matches);
      if (found !== undefined) return found;
      await this.#nextChange();
    }
  }

  /** Returns the first item that matches, or null if none arrives within the time limit. */
  async nextWithin<Found extends Item>(
    limitMs: number,
    matches: (item: Item) => item is Found,
  ): Promise<Found | null> {
    let late = false;
    const timer = setTimeout(() => {
      late = true;
      this.#changed.emit();
    }, limitMs);
    try {
      for (;;) {
        const found = this.#take(matches);
        if (found !== undefined) return found;
        if (late) return null;
        await this.#nextChange();
      }
    } finally {
      clearTimeout(timer);
    }
  }

  #take<Found extends Item>(matches: (item: Item) => item is Found): Found | undefined {
    if (this.#closed) throw this.#closed;
    const found = this.#items.find(matches);
    if (found !== undefined) this.#items.splice(this.#items.indexOf(found), 1);
    return found;
  }

  #nextChange(): Promise<void> {
    return new Promise((resolve) => this.#changed.once(resolve));
  }
}
