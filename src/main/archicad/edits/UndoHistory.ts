import type { ArchicadOp, ArchicadUndoState } from '../../../shared/cad/archicad/operations';
import type { Stop } from '../../../shared/lifecycle';
import { idsOf } from '../journal/ChangeLog';
import type { ArchicadJournal, ChangeSet } from '../parts';
import { afterRedo, finalIds, recreatedIds, type UndoStep, withReplacedIds } from './undoSteps';

const MOST_STEPS = 50;

interface Entry {
  readonly step: UndoStep;
  /** Somebody else changed what it touched. */
  hasChanged: boolean;
}

const entryOf = (step: UndoStep): Entry => ({ step, hasChanged: false });

/**
 * What the editor did to one project, in the order in which it can be taken back. Archicad's own history is
 * left alone. It lasts as long as the session of the journal, since only that can tell what changed meanwhile.
 */
export class UndoHistory {
  #undo: readonly Entry[] = [];
  /** The next one last. */
  #redo: readonly Entry[] = [];
  #cleanup: readonly ArchicadOp[] = [];
  #session: string | null = null;
  #journal: ArchicadJournal | null = null;
  #stopListening: Stop = () => {};
  /** An edit failed on the way, so that some of its changes are in no step. */
  #isUnsettled = false;

  /** Call it before anything else is asked. */
  follow(journal: ArchicadJournal): void {
    if (journal !== this.#journal) {
      this.#stopListening();
      this.#journal = journal;
      this.#stopListening = journal.onSet((set) => this.#note(set));
    }
    const { session } = journal.revision();
    if (session === null || session === this.#session) return;
    this.#session = session;
    this.#leave(...this.#undo, ...this.#redo);
    this.#forgetSteps();
  }

  /** For a project in which nothing is left of what the way back needs. */
  clear(): void {
    this.#forgetSteps();
    this.#cleanup = [];
  }

  get isEmpty(): boolean {
    return this.#undo.length + this.#redo.length === 0;
  }

  get state(): ArchicadUndoState {
    const undo = this.#undo.at(-1);
    const redo = this.#redo.at(-1);
    return {
      canUndo: undo !== undefined,
      canRedo: redo !== undefined,
      undoLabel: undo?.step.label ?? null,
      redoLabel: redo?.step.label ?? null,
      undoChanged: undo?.hasChanged ?? false,
      undoBlocked: undo?.step.inverse === null,
    };
  }

  get nextUndo(): UndoStep | null {
    return this.#undo.at(-1)?.step ?? null;
  }

  get nextRedo(): UndoStep | null {
    return this.#redo.at(-1)?.step ?? null;
  }

  /** A new edit: what was taken back before can't be done again. */
  push(step: UndoStep): void {
    this.#leave(...this.#redo);
    this.#redo = [];
    this.#add(step);
  }

  /** An undo was interrupted, and has these operations left. */
  leaveToUndo(step: UndoStep, inverse: readonly ArchicadOp[]): void {
    this.#undo = this.#undo.map((entry) =>
      entry.step === step ? { ...entry, step: { ...step, inverse } } : entry,
    );
  }

  undone(step: UndoStep): void {
    this.drop(step);
    this.#redo = [...this.#redo, entryOf({ ...step, cleanup: [] })];
  }

  /** Elements that were made again have new ids, under which the steps to come must look for them. */
  redone(step: UndoStep, again: UndoStep | null): void {
    this.drop(step);
    if (!again) return;
    this.#add(again);
    const ids = recreatedIds(step, again);
    if (ids.size > 0)
      this.#redo = this.#redo.map((entry) => ({ ...entry, step: afterRedo(entry.step, ids) }));
  }

  drop(step: UndoStep): void {
    const isOther = (entry: Entry) => entry.step !== step;
    this.#leave(...[...this.#undo, ...this.#redo].filter((entry) => !isOther(entry)));
    this.#undo = this.#undo.filter(isOther);
    this.#redo = this.#redo.filter(isOther);
  }

  rename(replaced: readonly (readonly [old: string, now: string])[]): void {
    if (replaced.length === 0) return;
    const ids = finalIds(replaced);
    const renamed = (entry: Entry) => ({ ...entry, step: withReplacedIds(entry.step, ids) });
    this.#undo = this.#undo.map(renamed);
    this.#redo = this.#redo.map(renamed);
  }

  addCleanup(operations: readonly ArchicadOp[]): void {
    this.#cleanup = [...this.#cleanup, ...operations];
  }

  takeCleanup(): readonly ArchicadOp[] {
    const operations = this.#cleanup;
    this.#cleanup = [];
    return operations;
  }

  settle(): void {
    this.#isUnsettled = false;
  }

  /**
   * An edit has failed on the way. What it changed counts like anybody's change, as does what the journal calls the
   * editor's until the next one has settled.
   */
  doubt(changes: readonly ChangeSet[]): void {
    this.#isUnsettled = true;
    for (const set of changes) this.#note(set);
  }

  #forgetSteps(): void {
    this.#undo = [];
    this.#redo = [];
    this.#isUnsettled = false;
  }

  #add(step: UndoStep): void {
    const all = [...this.#undo, entryOf(step)];
    this.#leave(...all.slice(0, -MOST_STEPS));
    this.#undo = all.slice(-MOST_STEPS);
  }

  #leave(...entries: readonly Entry[]): void {
    this.addCleanup(entries.flatMap(({ step }) => step.cleanup));
  }

  #note(set: ChangeSet): void {
    if (set.source === 'editor' && !this.#isUnsettled) return;
    // An undo can't overwrite a deletion, so that alone is no reason to ask the user.
    const ids = new Set(this.#isUnsettled ? idsOf(set) : [...set.added, ...set.modified]);
    for (const entry of [...this.#undo, ...this.#redo]) {
      if (entry.step.counterAfter < set.counter && entry.step.ids.some((id) => ids.has(id))) {
        entry.hasChanged = true;
      }
    }
  }
}
