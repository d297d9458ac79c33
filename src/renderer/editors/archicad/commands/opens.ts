import type { ArchicadEditor, OpenDialog } from '../editorTypes';

/** For commands whose dialog is a shared one. */
export const opens =
  (dialog: OpenDialog) =>
  ({ store }: ArchicadEditor) =>
    store.getState().openDialog(dialog);
