import { matchesChord, type PressedKey } from '../../../kit/commands/command';
import type { ArchicadEditor, EditorCommand } from '../editorTypes';
import { historyCommands } from './history';
import { selectionCommands } from './selection';

/** All that can be done in the editor, from wherever it is offered. */
export const COMMANDS: readonly EditorCommand[] = [...historyCommands, ...selectionCommands];

/** Whether the key stands for a command, which then has run. */
export function runKeyOf(editor: ArchicadEditor, event: PressedKey): boolean {
  const command = COMMANDS.find(({ keys }) => keys?.some((chord) => matchesChord(chord, event)));
  command?.run?.(editor);
  return command !== undefined;
}
