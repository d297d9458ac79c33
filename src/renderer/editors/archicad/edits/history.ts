import { toast } from 'sonner';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import type { ArchicadEditorStore } from '../editorTypes';
import { activeView, viewName } from '../store/readers';
import { shortUndoLabel } from './labels';
import { editResultMessage, warnEditProblems } from './messages';
import { remapSelection } from './remapSelection';

/** Undo, redo and save: the history itself lies with the core, so that all tabs and windows share it. */
export function createHistory(store: ArchicadEditorStore) {
  const state = () => store.getState();
  const { src } = state();

  async function readUndo(): Promise<void> {
    try {
      store.setState({ undo: await dolva.archicad.undoState(src) });
    } catch {
      // What was known still holds as well as anything.
    }
  }

  async function step(direction: 'Undo' | 'Redo', force = false): Promise<void> {
    const { live, inflightIds, undo, selected } = state();
    if (live?.agentBusy) {
      toast.message('Dolva is working in this project: undo once it finishes.');
      return;
    }
    if (inflightIds.length > 0) {
      toast.message('An edit is still on its way to Archicad.');
      return;
    }
    const isUndo = direction === 'Undo';
    const outcome = await (isUndo ? dolva.archicad.undo(src, { force }) : dolva.archicad.redo(src)).catch(
      (error: unknown) => ({ status: 'failed', code: 'ipc', message: coreErrorMessage(error) }) as const,
    );
    switch (outcome.status) {
      case 'ok': {
        const { result } = outcome;
        store.setState({ undo: result.undo });
        remapSelection(store, result.replaced, selected);
        state().staleDatabases();
        state().bumpNavRevision();
        warnEditProblems(direction, result.warnings);
        if (result.failed.length > 0) toast.warning(editResultMessage(outcome, direction));
        else noteStep(direction, isUndo ? undo.undoLabel : undo.redoLabel);
        return;
      }
      case 'not_undoable':
        store.setState({ undo: outcome.undo });
        toast.message(outcome.message);
        return;
      case 'changed':
        store.setState({
          undo: outcome.undo,
          confirm: {
            title: 'Undo anyway?',
            description: outcome.message,
            confirmLabel: 'Undo anyway',
            onConfirm: () => void step('Undo', true),
          },
        });
        return;
      default:
        toast.error(editResultMessage(outcome, direction));
        await readUndo();
    }
  }

  function noteStep(direction: 'Undo' | 'Redo', label: string | null): void {
    const view = activeView(state());
    const what = [label && shortUndoLabel(label), view && viewName(view, state().plan)].filter(Boolean);
    const done = `${direction} has been Done`;
    state().setCanvasNotice(what.length > 0 ? `${what.join(' / ')} - ${done}` : done);
  }

  return {
    readUndo,
    undo: (force?: boolean) => step('Undo', force),
    redo: () => step('Redo'),
    async save() {
      try {
        const answer = await dolva.archicad.save(src);
        if (answer.status === 'ok') toast.success('Saved in Archicad');
        else toast.error(answer.message);
      } catch (error) {
        toast.error(coreErrorMessage(error));
      }
    },
  };
}
