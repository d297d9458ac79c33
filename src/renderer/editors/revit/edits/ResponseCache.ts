import type { EditDesk } from './desk';

/**
 * Caches responses by key until something has changed that they may contain, such as the name of a type.
 * Failed requests are not cached.
 */
export class ResponseCache<Value> {
  readonly #known = new Map<string, Promise<Value>>();

  constructor({ store, owner }: Pick<EditDesk, 'store' | 'owner'>) {
    owner.own(
      store.subscribe(({ listsVersion }, before) => {
        if (listsVersion !== before.listsVersion) this.#known.clear();
      }),
    );
  }

  of(key: string, read: () => Promise<Value>): Promise<Value> {
    const known = this.#known.get(key);
    if (known) return known;
    const reading = read();
    this.#known.set(key, reading);
    reading.catch(() => {
      if (this.#known.get(key) === reading) this.#known.delete(key);
    });
    return reading;
  }
}
