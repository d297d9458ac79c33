import type { ArchicadEditor, EditorCommand, OpenDialog } from '../editorTypes';
import type { CommandId } from './table';

/** Pieces for the lists of commands. */

/** Preserves the ids as literal types, so that a reference to a missing command doesn't compile. */
export const commandList = <const Id extends string>(
  commands: readonly EditorCommand<Id>[],
): readonly EditorCommand<Id>[] => commands;

/** Flags of commands that change the selected elements. */
export const CHANGES = { write: true, needsSelection: true, idleOnly: true } as const;

/** Flags of commands that change the project, regardless of the selection. */
export const WRITES = { write: true, idleOnly: true } as const;

/** Returns an action that opens a shared dialog. */
export const opens =
  (dialog: OpenDialog) =>
  ({ store }: ArchicadEditor) =>
    store.getState().openDialog(dialog);

/** Entry of a menu: a command or its id, a submenu, or "-" for a separator. */
export type Listed = CommandId | EditorCommand | Menu | '-';

export interface Menu {
  readonly label: string;
  readonly entries: readonly Listed[];
}

/** Creates a menu for the menu bar or for another menu. */
export const menu = (label: string, ...entries: readonly Listed[]): Menu => ({ label, entries });
