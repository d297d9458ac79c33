export interface Changes<Id> {
  readonly changed: readonly Id[];
  readonly deleted: readonly Id[];
}

/** Elements that are still to be read, and those that are gone. What was said last of one counts. */
export class ChangedIds<Id> {
  readonly #isGone = new Map<Id, boolean>();

  get isEmpty(): boolean {
    return this.#isGone.size === 0;
  }

  add({ changed, deleted }: Changes<Id>): void {
    for (const id of changed) this.#isGone.set(id, false);
    for (const id of deleted) this.#isGone.set(id, true);
  }

  take(): Changes<Id> {
    const ids = [...this.#isGone];
    this.#isGone.clear();
    const those = (wanted: boolean) => ids.filter(([, isGone]) => isGone === wanted).map(([id]) => id);
    return { changed: those(false), deleted: those(true) };
  }

  /** Of what was taken before and could not be dealt with. */
  putBack(taken: Changes<Id>): void {
    const since = this.take();
    this.add(taken);
    this.add(since);
  }
}
