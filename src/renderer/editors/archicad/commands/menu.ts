import type { EditorCommand } from '../editorTypes';
import type { CommandId } from './table';

/** Entry of a menu: a command or its id, a submenu, or "-" for a separator. */
export type Listed = CommandId | EditorCommand | Menu | '-';

export interface Menu {
  readonly label: string;
  readonly entries: readonly Listed[];
}

/** Creates a menu for the menu bar or for another menu. */
export const menu = (label: string, ...entries: readonly Listed[]): Menu => ({ label, entries });
