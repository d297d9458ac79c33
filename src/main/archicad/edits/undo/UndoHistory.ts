import type { ArchicadOp, ArchicadUndoState } from '../../../../shared/cad/archicad/operations';
import type { Stop } from '../../../../shared/lifecycle';
import type { ArchicadJournal } from '../../journal/ArchicadJournal';
import { type ChangeSet, idsOf } from '../../journal/ChangeLog';
import type { WallOpenings } from '../kinds/wallOpenings';
import { afterRedo, finalIds, recreatedIds, type UndoStep, withReplacedIds } from './undoSteps';

const MAX_STEPS = 50;

interface Entry {
  readonly step: UndoStep;
  /** Whether elements of this step were changed by someone else since. */
  hasChanged: boolean;
}

const entryOf = (step: UndoStep): Entry => ({ step, hasChanged: false });

/**
 * The edits of one project that the editor can undo and redo. Archicad's own undo history isn't affected. The
 * steps last as long as the journal's session, because only the journal knows what has changed in the
 * meantime.
 */
export class UndoHistory {
  #undo: readonly Entry[] = [];
  /** Steps that can be redone. The next one is the last. */
  #redo: readonly Entry[] = [];
  #cleanup: readonly ArchicadOp[] = [];
  #session: string | null = null;
  #journal: ArchicadJournal | null = null;
  /**
   * Counter of the last change that others made to an element, keyed by its id. It also has elements of no
   * step, such as the windows that somebody has put into a wall.
   */
  readonly #changedByOthers = new Map<string, number>();
  /** Counter of the change that first reported an element as new, keyed by its id. */
  readonly #addedAt = new Map<string, number>();
  #stopListening: Stop = () => {};
  /** Whether an edit failed halfway, so that some of its changes belong to no step. */
  #isUnsettled = false;

  /**
   * Follows the project's journal, and discards all steps when a new session has begun. Call this before any
   * other method.
   */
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

  /** Discards all steps and cleanup operations, for a project that no longer has the data they need. */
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
      undoKey: undo?.step.key ?? null,
      redoKey: redo?.step.key ?? null,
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

  /** Whether elements of the next step to redo were changed by others since it was undone. */
  get hasRedoChanged(): boolean {
    return this.#redo.at(-1)?.hasChanged ?? false;
  }

  /** Returns the elements that were added since the step, or changed by others. */
  changedSince({ counterAfter }: UndoStep, ids: readonly string[]): readonly string[] {
    const isLater = (counter = -1) => counter > counterAfter;
    return ids.filter((id) => isLater(this.#addedAt.get(id)) || isLater(this.#changedByOthers.get(id)));
  }

  /** Adds a new edit. Steps that were undone before it can no longer be redone. */
  push(step: UndoStep): void {
    this.#leave(...this.#redo);
    this.#redo = [];
    this.#add(step);
  }

  /** Replaces the inverse operations of a step whose undo was interrupted with the remaining ones. */
  leaveToUndo(step: UndoStep, inverse: readonly ArchicadOp[]): void {
    this.#undo = this.#undo.map((entry) =>
      entry.step === step ? { ...entry, step: { ...step, inverse } } : entry,
    );
  }

  /** `openings` are the doors and windows of the walls that the undo has deleted. */
  undone(step: UndoStep, openings: WallOpenings): void {
    this.drop(step);
    this.#redo = [...this.#redo, entryOf({ ...step, cleanup: [], openings })];
  }

  /**
   * Moves a redone step back to the undo list. Recreated elements have new ids, so the remaining redo steps
   * are updated to them. `openings` are the doors and windows of recreated walls.
   */
  redone(step: UndoStep, again: UndoStep | null, openings: WallOpenings): void {
    this.drop(step);
    if (!again) return;
    this.#add(again);
    const ids = recreatedIds(step, again, openings);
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
   * Records that an edit failed halfway. Its changes then count like those of other users, and so do all
   * changes that the journal attributes to the editor, until the next edit has ended.
   */
  doubt(changes: readonly ChangeSet[]): void {
    this.#isUnsettled = true;
    for (const set of changes) this.#note(set);
  }

  #forgetSteps(): void {
    this.#undo = [];
    this.#redo = [];
    this.#changedByOthers.clear();
    this.#addedAt.clear();
    this.#isUnsettled = false;
  }

  #add(step: UndoStep): void {
    const all = [...this.#undo, entryOf(step)];
    this.#leave(...all.slice(0, -MAX_STEPS));
    this.#undo = all.slice(-MAX_STEPS);
  }

  #leave(...entries: readonly Entry[]): void {
    this.addCleanup(entries.flatMap(({ step }) => step.cleanup));
  }

  #note(set: ChangeSet): void {
    // Archicad may report a new element again after the check that found it.
    for (const id of set.added) if (!this.#addedAt.has(id)) this.#addedAt.set(id, set.counter);
    if (set.source === 'editor' && !this.#isUnsettled) return;
    // An undo can't overwrite a deletion, so a deletion alone is no reason to ask the user.
    const ids = new Set(this.#isUnsettled ? idsOf(set) : [...set.added, ...set.modified]);
    for (const id of ids) this.#changedByOthers.set(id, set.counter);
    for (const entry of [...this.#undo, ...this.#redo]) {
      if (entry.step.counterAfter < set.counter && entry.step.ids.some((id) => ids.has(id))) {
        entry.hasChanged = true;
      }
    }
  }
}
