import type { ArchicadEditorState, ArchicadEditorStore, ArchicadOutcome } from '../../editorTypes';
import { commandInProgress } from '../../store/readers';

/**
 * Opens a text again that Archicad refused, so that the user doesn't have to retype it. Waits until the
 * text's view is active and nothing else is in progress.
 */
export async function reopenText(
  store: ArchicadEditorStore,
  sent: Promise<ArchicadOutcome>,
  open: () => void,
): Promise<void> {
  const { activeViewId } = store.getState();
  if ((await sent).status !== 'refused') return;
  const isFree = (state: ArchicadEditorState) =>
    state.activeViewId === activeViewId &&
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
