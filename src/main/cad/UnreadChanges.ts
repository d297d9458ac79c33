import type { WaitingChanges } from './BurstReader';
import { ChangedIds, type Changes } from './ChangedIds';

export interface DocumentChanges<Id> extends Changes<Id> {
  /** What is no element has changed, too: layers, materials or the like. */
  readonly tables?: boolean;
}

export interface Unread<Id> extends DocumentChanges<Id> {
  /** What has happened from this change on was not told, or not all of it. */
  readonly since: number | null;
}

/** What has changed in a document, as far as its program has told. */
export class UnreadChanges<Id> implements WaitingChanges<Unread<Id>> {
  readonly #ids = new ChangedIds<Id>();
  #tables = false;
  #since: number | null = null;

  get isEmpty(): boolean {
    return this.#ids.isEmpty && !this.#tables && this.#since === null;
  }

  add(changes: DocumentChanges<Id>): void {
    this.#ids.add(changes);
    this.#tables ||= changes.tables === true;
  }

  addSince(since: number | null): void {
    if (since !== null) this.#since = Math.min(since, this.#since ?? since);
  }

  take(): Unread<Id> {
    const unread = { ...this.#ids.take(), tables: this.#tables, since: this.#since };
    this.#tables = false;
    this.#since = null;
    return unread;
  }

  putBack(unread: Unread<Id>): void {
    this.#ids.putBack(unread);
    this.#tables ||= unread.tables === true;
    this.addSince(unread.since);
  }
}

/** What was told together with the document's own history, which has all of it and in its order. */
export function withHistory<Id>(
  told: DocumentChanges<Id>,
  history: DocumentChanges<Id>,
): DocumentChanges<Id> {
  const ids = new ChangedIds<Id>();
  ids.add(told);
  ids.add(history);
  return { ...ids.take(), tables: told.tables === true || history.tables === true };
}
