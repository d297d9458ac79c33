const MAX_FILES = 5000;

/**
 * Remembers which version of each file the agent of a chat has read or written. The hosted agent doesn't say which
 * version it replaces, so the core must know what the agent has seen, perhaps for an earlier message.
 */
export class SeenFiles {
  readonly #versions = new Map<string, string>();

  note(chatId: string, path: string, version: string): void {
    const key = keyOf(chatId, path);
    this.#versions.delete(key);
    this.#versions.set(key, version);
    const [oldest] = this.#versions.keys();
    if (oldest !== undefined && this.#versions.size > MAX_FILES) this.#versions.delete(oldest);
  }

  /** Returns the version that the agent has seen last, or null if it hasn't seen the file. */
  versionOf(chatId: string, path: string): string | null {
    return this.#versions.get(keyOf(chatId, path)) ?? null;
  }
}

const keyOf = (chatId: string, path: string): string => JSON.stringify([chatId, path]);
