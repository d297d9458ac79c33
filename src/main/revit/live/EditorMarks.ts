const EDIT_LINGERS_MS = 5000;
const UNDO_LINGERS_MS = 15_000;

interface EditorOp {
  readonly ids: Set<number>;
  /** Null while the edit runs. */
  doneAt: number | null;
}

type Route = 'undo' | 'redo';

/**
 * Remembers what the editor recently asked Revit to do. Revit reports changes without their author, often
 * after it has responded, so the marks outlast the requests.
 */
export class EditorMarks {
  #ops: readonly EditorOp[] = [];
  #undo: { readonly route: Route; readonly at: number } | null = null;
  #save: { doneAt: number | null } | null = null;

  /** Returns a function to call when the edit ends, with the ids of the created elements. */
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
      // Until Revit responds, the ids of created elements are unknown, so any change may be the editor's.
      op.ids.size === 0 ? op.doneAt === null : ids.some((id) => op.ids.has(id)),
    );
  }

  /** Whether the editor caused this undo or redo. Each request accounts for one report only. */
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
