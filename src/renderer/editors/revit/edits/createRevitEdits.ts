import type { Stop } from '../../../../shared/lifecycle';
import type { RevitDocStore, RevitEditor, RevitEditsController } from '../editorTypes';
import { createEditDesk } from './desk';
import { createRevitHistory } from './history';
import { createPendingEdits } from './pendingEdits';
import { createPlacements } from './placements';
import { createElementReads } from './reads';
import { createSelectionEdits } from './selectionEdits';
import { createViewOverrides } from './viewOverrides';

/** Creates the controller through which a tab changes the model. Edits are drawn before Revit responds. */
export function createRevitEdits(
  store: RevitDocStore,
  model: RevitEditor['model'],
): RevitEditsController & { readonly end: Stop } {
  const desk = createEditDesk(store);
  const reads = createElementReads(desk);
  const pending = createPendingEdits(desk, () => ({ reads, selection, placements }));
  const selection = createSelectionEdits(desk, reads, pending);
  const placements = createPlacements(desk, reads, pending);
  const { noteNewEdit, ...history } = createRevitHistory(desk);
  const byUser =
    <Args extends readonly unknown[], Result>(edit: (...args: Args) => Result) =>
    (...args: Args): Result => {
      noteNewEdit();
      return edit(...args);
    };
  return {
    runEdit: byUser(selection.runEdit),
    deleteSelection: byUser(selection.deleteSelection),
    rotateSelection: byUser(selection.rotateSelection),
    runCreate: byUser(placements.runCreate),
    createdBy: placements.createdBy,
    ...reads,
    applyPending: (id) => pending.apply(id),
    discardPending: (id) => pending.discard(id),
    ...history,
    ...createViewOverrides(store, model),
    end: desk.owner.end,
  };
}
