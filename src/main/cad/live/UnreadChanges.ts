import { covers, type PatchReach, parseRevision, patchedRevision } from '../../../shared/cad/revision';
import type { ChangeQueue } from './BurstReader';
import { ChangedIds, type Changes } from './ChangedIds';

export interface DocumentChanges<Id> extends Changes<Id> {
  /** Whether something other than elements has changed, such as layers or materials. */
  readonly tables?: boolean;
}

export interface Unread<Id> extends DocumentChanges<Id> {
  /**
   * Counter from which on changes were not reported, or only in part. They have to be read from the program's
   * history.
   */
  readonly since: number | null;
}

/** An entry in a program's history of changes. */
export interface HistorySet<Id> {
  readonly counter: number;
  readonly revision: string | null;
  readonly source: string | null;
  readonly ids: readonly Id[];
}

/**
 * Collects the reported changes of a document that still have to be read. Changes that the program neither
 * reports nor has in its history are left to the pages: `patchedTo` moves past them, so that the pages notice
 * that they lack something.
 */
export class UnreadChanges<Id> implements ChangeQueue<Unread<Id>> {
  readonly #ids = new ChangedIds<Id>();
  #tables = false;
  #since: number | null = null;
  #reportedTo: string | null = null;
  #patchedTo: string | null = null;
  /** Counters of the changes that were reported in this session. */
  readonly #reported = new Set<number>();

  get isEmpty(): boolean {
    return this.#ids.isEmpty && !this.#tables && this.#since === null;
  }

  /** Revision up to which every change was reported or will be read from the program's history. */
  get reportedTo(): string | null {
    return this.#reportedTo;
  }

  /**
   * Revision up to which the pages have received every change as a patch, or null if it can't be compared.
   */
  get patchedTo(): string | null {
    return this.#patchedTo;
  }

  /** Adds a reported change. `isCut` means that the program has omitted part of it. */
  add(changes: DocumentChanges<Id>, revision: string | null = null, isCut = false): void {
    const last = parseRevision(this.#reportedTo);
    const now = parseRevision(revision);
    if (last?.session !== now?.session) this.noteRevision(revision);
    if (now) this.#reported.add(now.counter);
    this.#ids.add(changes);
    this.#tables ||= changes.tables === true;
    if (last && now?.session === last.session && (isCut || now.counter > last.counter + 1)) {
      this.#addSince(Math.min(last.counter, now.counter - 1));
    }
    if (now && !covers(this.#reportedTo, revision)) this.#reportedTo = revision;
  }

  /**
   * Records the revision that a program reports. If it is newer than the reported changes, the missing ones
   * are read from the history.
   */
  noteRevision(revision: string | null): void {
    const last = parseRevision(this.#reportedTo);
    const now = parseRevision(revision);
    if (!now || covers(this.#reportedTo, revision)) return;
    this.#reportedTo = revision;
    if (last?.session === now.session) this.#addSince(last.counter);
    else {
      this.#reported.clear();
      this.leaveToPages();
    }
  }

  /** Returns the changes in the history that were not reported yet, each of them once. */
  takeUnreported(history: readonly HistorySet<Id>[]): readonly HistorySet<Id>[] {
    const unreported = history.filter(({ counter }) => !this.#reported.has(counter));
    for (const { counter } of unreported) this.#reported.add(counter);
    return unreported;
  }

  /**
   * Records a patch that has reached the pages. It is ignored if the document was reopened in the meantime.
   */
  notePatched(reach: PatchReach): void {
    this.#patchedTo = patchedRevision(this.#patchedTo, reach);
  }

  leaveToPages(): void {
    this.take();
    this.#patchedTo = this.#reportedTo;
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

/**
 * Combines reported changes with those of the document's history. The history is complete and in order, so it
 * takes precedence.
 */
export function withHistory<Id>(
  reported: DocumentChanges<Id>,
  history: DocumentChanges<Id>,
): DocumentChanges<Id> {
  const ids = new ChangedIds<Id>();
  ids.add(reported);
  ids.add(history);
  return { ...ids.take(), tables: reported.tables === true || history.tables === true };
}
