import { covers, type PatchReach, parseRevision, patchedRevision } from '../../shared/cad/revision';
import type { ChangeQueue } from './BurstReader';
import { ChangedIds, type Changes } from './ChangedIds';

export interface DocumentChanges<Id> extends Changes<Id> {
  /** What is no element has changed, too: layers, materials or the like. */
  readonly tables?: boolean;
}

export interface Unread<Id> extends DocumentChanges<Id> {
  /** What has happened from this change on was not told, or not all of it. */
  readonly since: number | null;
}

/** A change in the history of a program. */
export interface HistorySet<Id> {
  readonly counter: number;
  readonly revision: string | null;
  readonly source: string | null;
  readonly ids: readonly Id[];
}

/**
 * What has changed in a document and is still to be read, as far as its program has told. What nobody can tell, or the
 * program doesn't give, is left to the pages: `patchedTo` moves past it, so they see that they lack something.
 */
export class UnreadChanges<Id> implements ChangeQueue<Unread<Id>> {
  readonly #ids = new ChangedIds<Id>();
  #tables = false;
  #since: number | null = null;
  #toldTo: string | null = null;
  #patchedTo: string | null = null;
  /** Counters of the changes that were told in this session. */
  readonly #told = new Set<number>();

  get isEmpty(): boolean {
    return this.#ids.isEmpty && !this.#tables && this.#since === null;
  }

  /** Revision up to which every change was told, or is to be read from the program's history. */
  get toldTo(): string | null {
    return this.#toldTo;
  }

  /** Revision up to which patches have brought every change to the pages; null if it can't be compared. */
  get patchedTo(): string | null {
    return this.#patchedTo;
  }

  /** Adds a change that was told. `isCut` says that the program has left some of it out. */
  add(changes: DocumentChanges<Id>, revision: string | null = null, isCut = false): void {
    const last = parseRevision(this.#toldTo);
    const now = parseRevision(revision);
    if (last?.session !== now?.session) this.noteRevision(revision);
    if (now) this.#told.add(now.counter);
    this.#ids.add(changes);
    this.#tables ||= changes.tables === true;
    if (last && now?.session === last.session && (isCut || now.counter > last.counter + 1)) {
      this.#addSince(Math.min(last.counter, now.counter - 1));
    }
    if (now && !covers(this.#toldTo, revision)) this.#toldTo = revision;
  }

  /** Takes the revision that a program reports, by which more may have happened than it has told. */
  noteRevision(revision: string | null): void {
    const last = parseRevision(this.#toldTo);
    const now = parseRevision(revision);
    if (!now || covers(this.#toldTo, revision)) return;
    this.#toldTo = revision;
    if (last?.session === now.session) this.#addSince(last.counter);
    else {
      this.#told.clear();
      this.leaveToPages();
    }
  }

  /** Returns those changes of the history that nobody has told, each once. */
  takeUntold(history: readonly HistorySet<Id>[]): readonly HistorySet<Id>[] {
    const untold = history.filter(({ counter }) => !this.#told.has(counter));
    for (const { counter } of untold) this.#told.add(counter);
    return untold;
  }

  /** A patch has reached the pages. It counts for nothing if the document was opened again meanwhile. */
  notePatched(reach: PatchReach): void {
    this.#patchedTo = patchedRevision(this.#patchedTo, reach);
  }

  leaveToPages(): void {
    this.take();
    this.#patchedTo = this.#toldTo;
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
    this.#addSince(unread.since);
  }

  #addSince(since: number | null): void {
    if (since !== null) this.#since = Math.min(since, this.#since ?? since);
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
