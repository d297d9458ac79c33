import type { Listed } from '../commands/kit';
import { type CommandId, commandOf } from '../commands/table';
import type { EditorCommand } from '../editorTypes';

/** Entry of a menu, with its command instead of an id. */
export type MenuEntry =
  | { readonly kind: 'command'; readonly command: EditorCommand }
  | { readonly kind: 'submenu'; readonly label: string; readonly entries: readonly MenuEntry[] }
  | { readonly kind: 'separator' };

export const menuOf = (...listed: readonly Listed[]): readonly MenuEntry[] =>
  listed.map((entry) => {
    if (entry === '-') return { kind: 'separator' };
    if (typeof entry === 'string') return { kind: 'command', command: commandOf(entry) };
    if (!('entries' in entry)) return { kind: 'command', command: entry };
    return { kind: 'submenu', label: entry.label, entries: menuOf(...entry.entries) };
  });

/** Returns a command with another label, for one menu only. */
export const renamed = (id: CommandId, label: string): EditorCommand => ({ ...commandOf(id), label });
