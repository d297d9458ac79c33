export interface Changes<Id> {
  readonly changed: readonly Id[];
  readonly deleted: readonly Id[];
}

/**
 * Elements that have changed or were deleted and still have to be read. The latest change of each element
 * counts.
 */
export class ChangedIds<Id> {
  readonly #isDeleted = new Map<Id, boolean>();

  get isEmpty(): boolean {
    return this.#isDeleted.size === 0;
  }

  add({ changed, deleted }: Changes<Id>): void {
    for (const id of changed) this.#isDeleted.set(id, false);
    for (const id of deleted) this.#isDeleted.set(id, true);
  }

  take(): Changes<Id> {
    const ids = [...this.#isDeleted];
    this.#isDeleted.clear();
    const idsWhere = (wanted: boolean) =>
      ids.filter(([, isDeleted]) => isDeleted === wanted).map(([id]) => id);
    return { changed: idsWhere(false), deleted: idsWhere(true) };
  }

  /** Returns changes to the queue that could not be processed. Newer changes of the same elements win. */
  putBack(taken: Changes<Id>): void {
    const since = this.take();
    this.add(taken);
    this.add(since);
  }
}
