const EDIT_LINGERS_MS = 5000;
const UNDO_LINGERS_MS = 15_000;

interface EditorOp {
  readonly ids: Set<number>;
  /** Null while it runs. */
  doneAt: number | null;
}

type Route = 'undo' | 'redo';

/**
 * What the editor has asked Revit for lately. Revit reports each change without saying who made it, often after
 * it has answered, so the marks outlast the requests.
 */
export class EditorMarks {
  #ops: readonly EditorOp[] = [];
  #undo: { readonly route: Route; readonly at: number } | null = null;
  #save: { doneAt: number | null } | null = null;

  /** The answer is called at the end of the edit, with what it has created. */
  beginOp(ids: readonly number[]): (created: readonly number[]) => void {
    const op: EditorOp = { ids: new Set(ids), doneAt: null };
    this.#ops = [...this.#recentOps(), op];
    return (created) => {
      for (const id of created) op.ids.add(id);
      op.doneAt = Date.now();
    };
  }

  beginSave(): () => void {
    const save: { doneAt: number | null } = { doneAt: null };
    this.#save = save;
    return () => {
      save.doneAt = Date.now();
    };
  }

  noteUndo(route: Route): void {
    this.#undo = { route, at: Date.now() };
  }

  isEditorChange(ids: readonly number[]): boolean {
    this.#ops = this.#recentOps();
    return this.#ops.some((op) =>
      // Only Revit knows what an edit creates, until it has answered.
      op.ids.size === 0 ? op.doneAt === null : ids.some((id) => op.ids.has(id)),
    );
  }

  /** Each undo and each save explains one report. */
  takeUndo(route: Route): boolean {
    const undo = this.#undo;
    const isRecent = undo !== null && Date.now() - undo.at <= UNDO_LINGERS_MS;
    const isIt = isRecent && undo.route === route;
    if (isIt || !isRecent) this.#undo = null;
    return isIt;
  }

  takeSave(): boolean {
    const save = this.#save;
    this.#save = null;
    return save !== null && isRecent(save.doneAt);
  }

  #recentOps(): readonly EditorOp[] {
    return this.#ops.filter(({ doneAt }) => isRecent(doneAt));
  }
}

const isRecent = (doneAt: number | null): boolean =>
  doneAt === null || Date.now() - doneAt <= EDIT_LINGERS_MS;
