import { createHash, randomBytes } from 'node:crypto';
import { basename } from 'node:path';
import type { State } from './state';

export interface ChangeSet {
  readonly counter: number;
  readonly revision: string;
  /** Time in seconds since 1970. */
  readonly at: number;
  readonly source: 'editor' | 'rhino';
  readonly label: string;
  readonly added: readonly string[];
  readonly modified: readonly string[];
  readonly deleted: readonly string[];
  /** Other parts of the document that have changed, such as "layers". */
  readonly tables: readonly string[];
}

interface Step {
  readonly label: string;
  readonly state: State;
}

const SETS_KEPT = 200;

/** An open document with its undo history. */
export class Document {
  /** Id of the session, which is new each time the document is opened. */
  readonly session = randomBytes(4).toString('hex');
  counter = 0;
  saves = 1;
  isModified = false;
  selection: readonly string[] = [];
  sets: readonly ChangeSet[] = [];

  /** Value of `counter` at the last change of each object. */
  private readonly versions = new Map<string, number>();
  private undoable: readonly Step[] = [];
  private redoable: readonly Step[] = [];

  constructor(
    readonly path: string,
    readonly serial: number,
    private current: State,
  ) {}

  get title(): string {
    return basename(this.path);
  }

  get state(): State {
    return this.current;
  }

  get revision(): string {
    const digest = createHash('sha1').update(`${this.session} ${this.counter}`).digest('hex').slice(0, 8);
    return `${this.session}.${this.counter}.${digest}`;
  }

  versionOf(id: string): number {
    return this.versions.get(id) ?? 0;
  }

  /** Replaces the state in one undo step. Returns null if nothing has changed. */
  change(label: string, source: ChangeSet['source'], next: State): ChangeSet | null {
    const before = this.current;
    const set = this.become(next, label, source);
    if (!set) return null;
    this.undoable = [...this.undoable, { label, state: before }];
    this.redoable = [];
    return set;
  }

  /** Undoes the last step. Returns null if there is none. */
  undo(source: ChangeSet['source']): ChangeSet | null {
    const step = this.undoable.at(-1);
    if (!step) return null;
    this.undoable = this.undoable.slice(0, -1);
    this.redoable = [...this.redoable, { label: step.label, state: this.current }];
    return this.become(step.state, `Undo ${step.label}`, source);
  }

  redo(source: ChangeSet['source']): ChangeSet | null {
    const step = this.redoable.at(-1);
    if (!step) return null;
    this.redoable = this.redoable.slice(0, -1);
    this.undoable = [...this.undoable, { label: step.label, state: this.current }];
    return this.become(step.state, `Redo ${step.label}`, source);
  }

  private become(next: State, label: string, source: ChangeSet['source']): ChangeSet | null {
    const before = this.current;
    const added = [...next.objects.keys()].filter((id) => !before.objects.has(id));
    const deleted = [...before.objects.keys()].filter((id) => !next.objects.has(id));
    const modified =
      next.objects === before.objects
        ? []
        : [...next.objects].flatMap(([id, thing]) => {
            const old = before.objects.get(id);
            return old && old !== thing ? [id] : [];
          });
    const tables = (Object.keys(next) as (keyof State)[]).filter(
      (name) => name !== 'objects' && next[name] !== before[name],
    );
    if (added.length + deleted.length + modified.length + tables.length === 0) return null;
    this.current = next;
    this.counter += 1;
    this.isModified = true;
    this.selection = this.selection.filter((id) => next.objects.has(id));
    for (const id of [...added, ...modified, ...deleted]) this.versions.set(id, this.counter);
    const set: ChangeSet = {
      counter: this.counter,
      revision: this.revision,
      at: Date.now() / 1000,
      source,
      label,
      added,
      modified,
      deleted,
      tables,
    };
    this.sets = [...this.sets, set].slice(-SETS_KEPT);
    return set;
  }
}
