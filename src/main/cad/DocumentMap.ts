import { documentKey } from './documents';

/**
 * What is kept for each open document, found by any path that leads to it. A path once known stays so while
 * the entry does: a program that saves takes the file away for a moment, and links can't be followed then.
 */
export class DocumentMap<Value> {
  readonly #values = new Map<string, Value>();
  readonly #keys = new Map<string, string>();

  get(path: string): Value | undefined {
    const key = this.#keyOf(path);
    const value = this.#values.get(key);
    if (value !== undefined) this.#keys.set(path, key);
    return value;
  }

  set(path: string, value: Value): void {
    const key = this.#keyOf(path);
    this.#keys.set(path, key);
    this.#values.set(key, value);
  }

  delete(path: string): void {
    const key = this.#keyOf(path);
    this.#values.delete(key);
    for (const [known, its] of this.#keys) if (its === key) this.#keys.delete(known);
  }

  values(): readonly Value[] {
    return [...this.#values.values()];
  }

  #keyOf(path: string): string {
    return this.#keys.get(path) ?? documentKey(path);
  }
}
