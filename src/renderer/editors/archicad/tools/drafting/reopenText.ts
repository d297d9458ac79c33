import type { ArchicadEditorState, ArchicadEditorStore, ArchicadOutcome } from '../../editorTypes';
import { commandInProgress } from '../../store/readers';

/**
 * Opens a text again that Archicad refused, so that the user doesn't have to retype it. Waits until the view
 * in which it was typed is active and nothing else is in progress.
 */
export async function reopenText(
  store: ArchicadEditorStore,
  viewId: string | null,
  sent: Promise<ArchicadOutcome>,
  open: () => void,
): Promise<void> {
  if ((await sent).status !== 'refused') return;
  const isFree = (state: ArchicadEditorState) =>
    state.activeViewId === viewId &&
    !state.inPlaceText &&
    !state.dialog &&
    !state.confirm &&
    !commandInProgress(state);
  if (isFree(store.getState())) {
    open();
    return;
  }
  const stop = store.subscribe((state) => {
    if (!isFree(state)) return;
    stop();
    open();
  });
}
