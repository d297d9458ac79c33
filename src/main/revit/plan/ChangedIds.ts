interface Ids {
  readonly changed: readonly number[];
  readonly deleted: readonly number[];
}

/** Elements that are still to be read, and those that are gone. What was said last of one counts. */
export class ChangedIds {
  readonly #isGone = new Map<number, boolean>();

  get isEmpty(): boolean {
    return this.#isGone.size === 0;
  }

  add({ changed, deleted }: Ids): void {
    for (const id of changed) this.#isGone.set(id, false);
    for (const id of deleted) this.#isGone.set(id, true);
  }

  take(): Ids {
    const ids = [...this.#isGone];
    this.#isGone.clear();
    const those = (wanted: boolean) => ids.filter(([, isGone]) => isGone === wanted).map(([id]) => id);
    return { changed: those(false), deleted: those(true) };
  }

  /** Of what was taken before and could not be dealt with. */
  putBack(taken: Ids): void {
    const since = this.take();
    this.add(taken);
    this.add(since);
  }
}
