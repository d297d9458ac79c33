import type { ArchicadEditorState, ArchicadEditorStore, ArchicadOutcome } from '../../editorTypes';
import { commandInProgress } from '../../store/readers';

/**
 * Opens a text again that Archicad did not take, so that nobody has to write it anew: in the view that it is for, and
 * not in the midst of anything else.
 */
export async function writeAgain(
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
