import type { ArchicadEditor, OpenDialog } from '../editorTypes';

/** Returns an action that opens a shared dialog. */
export const opens =
  (dialog: OpenDialog) =>
  ({ store }: ArchicadEditor) =>
    store.getState().openDialog(dialog);
