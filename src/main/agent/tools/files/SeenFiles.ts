const MAX_FILES = 5000;

/**
 * Remembers which version of each file a run has read or written. The hosted agent doesn't say which version it
 * replaces, so the core must know what the agent has seen.
 */
export class SeenFiles {
  readonly #versions = new Map<string, string>();

  note(runId: string, path: string, version: string): void {
    const key = keyOf(runId, path);
    this.#versions.delete(key);
    this.#versions.set(key, version);
    const [oldest] = this.#versions.keys();
    if (oldest !== undefined && this.#versions.size > MAX_FILES) this.#versions.delete(oldest);
  }

  /** Returns the version that the run has seen last, or null if it hasn't seen the file. */
  versionOf(runId: string, path: string): string | null {
    return this.#versions.get(keyOf(runId, path)) ?? null;
  }
}

const keyOf = (runId: string, path: string): string => JSON.stringify([runId, path]);
