import type { EditorCommand } from '../editorTypes';
import type { CommandId } from './table';

/** Commands, mostly by their ids; "-" is a line. */
export type Listed = CommandId | EditorCommand | Menu | '-';

export interface Menu {
  readonly label: string;
  readonly entries: readonly Listed[];
}

/** Of the menu bar, or within another menu. */
export const menu = (label: string, ...entries: readonly Listed[]): Menu => ({ label, entries });
