import { documentKey } from './documents';

/**
 * Stores a value for each open document, under any path that leads to it. A known path keeps its key as long
 * as the entry exists: while a program saves, the file is missing for a moment, and links can't be resolved.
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
    for (const [known, valueKey] of this.#keys) if (valueKey === key) this.#keys.delete(known);
  }

  values(): readonly Value[] {
    return [...this.#values.values()];
  }

  #keyOf(path: string): string {
    return this.#keys.get(path) ?? documentKey(path);
  }
}
