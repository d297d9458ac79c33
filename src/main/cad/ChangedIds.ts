export interface Changes<Id> {
  readonly changed: readonly Id[];
  readonly deleted: readonly Id[];
}

/**
 * Elements that have changed or were deleted and still have to be read. The latest change of each element
 * counts.
 */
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

  /** Returns changes to the queue that could not be processed. Newer changes of the same elements win. */
  putBack(taken: Changes<Id>): void {
    const since = this.take();
    this.add(taken);
    this.add(since);
  }
}
