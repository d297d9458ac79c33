import { createHash } from 'node:crypto';

/** One entry in the history of a project's changes. */
export interface ChangeSet {
  readonly source: 'editor' | 'agent' | 'archicad';
  readonly added: readonly string[];
  readonly modified: readonly string[];
  readonly deleted: readonly string[];
  readonly replaced?: readonly (readonly [old: string, now: string])[];
  readonly op: string | null;
  readonly label: string | null;
  /**
   * Whether the changes were found by comparing the project with an earlier state. Otherwise, Archicad has
   * reported them.
   */
  readonly checkpoint: boolean;
  /** Set for the first change of a new session. All earlier data about the project is then out of date. */
  readonly reopened?: boolean;
  readonly counter: number;
  readonly revision: string;
  readonly at: string;
}

export interface JournalRevision {
  /** Has the format "session.counter.digest". Without a session, it begins with "offline". */
  readonly revision: string;
  readonly counter: number | null;
  readonly session: string | null;
  readonly serial: string | null;
}

const MAX_SETS = 5000;

export type ObservedChanges = Omit<ChangeSet, 'counter' | 'revision' | 'at'>;

/**
 * The changes of one session, numbered from 1. Revisions include a digest, because two histories can have the
 * same number of changes.
 */
export class ChangeLog {
  readonly #sets: ChangeSet[] = [];
  #counter = 0;
  #digest = '00000000';

  constructor(
    readonly session: string,
    private readonly serial: string,
  ) {}

  get counter(): number {
    return this.#counter;
  }

  get revision(): JournalRevision {
    return {
      revision: `${this.session.slice(0, 8)}.${this.#counter}.${this.#digest}`,
      counter: this.#counter,
      session: this.session,
      serial: this.serial,
    };
  }

  /**
   * The revision after the session has ended. It shows where the session ended, but can't be compared any
   * more.
   */
  get ended(): JournalRevision {
    const revision = `offline.${this.#counter}.${this.#digest}`;
    return { revision, counter: null, session: null, serial: this.serial };
  }

  append(changes: ObservedChanges): ChangeSet {
    this.#counter += 1;
    this.#digest = createHash('sha1')
      .update([this.#digest, ...idsOf(changes)].join('|'))
      .digest('hex')
      .slice(0, 8);
    const set = {
      ...changes,
      counter: this.#counter,
      revision: this.revision.revision,
      at: new Date().toISOString(),
    };
    this.#sets.push(set);
    if (this.#sets.length > MAX_SETS) this.#sets.shift();
    return set;
  }

  /** Returns null if some of the changes after the counter have been dropped from the log. */
  since(counter: number): readonly ChangeSet[] | null {
    const oldest = this.#sets[0]?.counter ?? this.#counter + 1;
    if (counter < this.#counter && counter + 1 < oldest) return null;
    return this.#sets.filter((set) => set.counter > counter);
  }

  /** Merges the changes that checks have found after the counter. Returns null if there are none. */
  checkedSince(counter: number): ChangeSet | null {
    const sets = this.#sets.filter((set) => set.checkpoint && set.counter > counter);
    const last = sets.at(-1);
    if (!last || sets.length === 1) return last ?? null;
    const sources = new Set(sets.map(({ source }) => source));
    const all = (kind: 'added' | 'modified' | 'deleted') => [...new Set(sets.flatMap((set) => set[kind]))];
    return {
      ...last,
      source: sources.has('editor') ? 'editor' : sources.has('agent') ? 'agent' : last.source,
      added: all('added'),
      modified: all('modified'),
      deleted: all('deleted'),
      op: sets.find(({ op }) => op !== null)?.op ?? null,
      label: sets.find(({ label }) => label !== null)?.label ?? null,
    };
  }
}

export function idsOf({ added, modified, deleted }: Pick<ChangeSet, 'added' | 'modified' | 'deleted'>) {
  return [...added, ...modified, ...deleted];
}
