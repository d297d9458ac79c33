import type { PickedFile } from '../../../../shared/records/files';

/** Event that asks the message box of a pane to insert a file of the project into its text. */
export const TREE_FILE_DROP = 'dolva:tree-file-drop';

export function sendTreeFileDrop(pane: Element, file: PickedFile): void {
  pane.querySelector('[data-composer]')?.dispatchEvent(new CustomEvent(TREE_FILE_DROP, { detail: file }));
}
