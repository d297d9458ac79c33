import { createHash } from 'node:crypto';
import type { ChangeSet, JournalRevision } from '../parts';

const MOST_SETS = 5000;

export type ObservedChanges = Omit<ChangeSet, 'counter' | 'revision' | 'at'>;

/** What happened in one session, numbered from 1. The digest tells apart what the numbers alone would not. */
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

  /** What is said after the session: where it ended, and that this counts no more. */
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
    if (this.#sets.length > MOST_SETS) this.#sets.shift();
    return set;
  }

  /** Null when some of the sets after the counter are no longer kept. */
  since(counter: number): readonly ChangeSet[] | null {
    const oldest = this.#sets[0]?.counter ?? this.#counter + 1;
    if (counter < this.#counter && counter + 1 < oldest) return null;
    return this.#sets.filter((set) => set.counter > counter);
  }

  /** What checks have found after the counter, as one set. */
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
