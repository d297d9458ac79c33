import { BurstReader } from './BurstReader';
import type { Changes } from './ChangedIds';
import {
  type DocumentChanges,
  type HistorySet,
  type Unread,
  UnreadChanges,
  withHistory,
} from './UnreadChanges';

/**
 * Why plans and models are stale: the program doesn't respond yet (`waiting`), or the changes couldn't be read
 * and are requested again (`unread`).
 */
export type ReadProblem = 'waiting' | 'unread';

/** The follower's view of the link that owns it. */
export interface FollowerLink<Id> {
  /** Returns the port of the program that has the document open, or null if none can be asked. */
  readonly port: () => number | null;
  /** Called with each change that is in the program's history but for which no event arrived. */
  readonly onMissedChange: (change: HistorySet<Id>) => void;
  /** Called after each attempt to read changes. `patchedTo` may have changed. */
  readonly onTried: (problem: ReadProblem | null) => void;
}

interface Following<Id> {
  /** Times in ms, as for `BurstReader`. */
  readonly quietMs: number;
  readonly longestMs: number;
  readonly retryMs: number;
  /** Whether the program is only unavailable for now. The changes then wait until it responds again. */
  readonly isAway: (error: unknown) => boolean;
  readonly note3dChanges: (changes: Changes<Id>) => void;
  /** Called once for each group of new changes, even if they can't be read yet. */
  readonly onChanged: () => void;
}

/** Reads the changes of one document while it is open in its program, and passes them on to the pages. */
export abstract class ChangeFollower<Id, Link extends FollowerLink<Id> = FollowerLink<Id>> {
  protected readonly unread = new UnreadChanges<Id>();
  readonly #reader: BurstReader<Unread<Id>>;
  readonly #note3dChanges: Following<Id>['note3dChanges'];

  constructor(
    protected readonly link: Link,
    { note3dChanges, onChanged, ...reading }: Following<Id>,
  ) {
    this.#note3dChanges = note3dChanges;
    this.#reader = new BurstReader(this.unread, {
      ...reading,
      onChanges(changes) {
        note3dChanges(changes);
        onChanged();
      },
      isReady: () => link.port() !== null,
      read: (unread) => this.read(unread),
      onFailed: (isWaiting) => link.onTried(isWaiting ? 'waiting' : 'unread'),
      onGivenUp: () => this.leaveToPages(),
    });
  }

  get patchedTo(): string | null {
    return this.unread.patchedTo;
  }

  /** Takes a change reported by the program. `isCut` means that the program has shortened the list of ids. */
  note(
    { isCut, ...changes }: DocumentChanges<Id> & { readonly isCut?: boolean },
    revision: string | null,
  ): void {
    this.unread.add(changes, revision, isCut);
    this.#reader.scheduleRead();
  }

  /** Takes the ids that an edit created, before the program reports the change. */
  noteEdited(ids: readonly Id[]): void {
    if (ids.length === 0) return;
    this.unread.add({ changed: ids, deleted: [] });
    this.#reader.scheduleRead(0);
  }

  /**
   * Takes the current revision of the document. If it is ahead of the reported changes, the missing ones are
   * read.
   */
  noteRevision(revision: string | null): void {
    this.unread.noteRevision(revision);
    if (!this.unread.isEmpty) this.#reader.scheduleRead();
  }

  stop(): void {
    this.#reader.stop();
  }

  /** Reads the changes and sends them to the pages. A failed read is repeated. */
  protected abstract read(unread: Unread<Id>): Promise<void>;

  /** Gives up reading the changes. The pages notice that they lack something, and read the document again. */
  protected leaveToPages(): void {
    this.unread.leaveToPages();
    this.link.onTried(null);
  }

  /** Adds the changes in the program's history to the reported ones. */
  protected withHistory(
    reported: DocumentChanges<Id>,
    history: DocumentChanges<Id> & { readonly sets: readonly HistorySet<Id>[] },
  ): DocumentChanges<Id> {
    this.#note3dChanges(history);
    for (const change of this.unread.takeUnreported(history.sets)) this.link.onMissedChange(change);
    return withHistory(reported, history);
  }
}
