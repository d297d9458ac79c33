import type { ArchicadEditor, EditorCommand } from '../editorTypes';
import { arrangeCommands } from './arrange';
import { actionOf, commandContext, commandState } from './availability';
import { elementCommands } from './elements';
import { historyCommands } from './history';
import { laterCommands } from './later';
import { projectCommands } from './project';
import { selectingCommands } from './selecting';
import { selectionTools, toolboxGroups } from './toolbox';
import { viewCommands } from './views';

const listed = [
  ...historyCommands,
  ...selectingCommands,
  ...elementCommands,
  ...arrangeCommands,
  ...projectCommands,
  ...viewCommands,
  ...selectionTools,
  ...laterCommands,
];

export type CommandId = (typeof listed)[number]['id'];

/** All commands of the editor, for menus, toolbars, palettes and shortcuts. */
export const COMMANDS: readonly EditorCommand[] = [...listed, ...toolboxGroups.flatMap(({ tools }) => tools)];

const byId = new Map(COMMANDS.map((command) => [command.id, command]));

export function commandOf(id: CommandId): EditorCommand {
  const command = byId.get(id);
  if (!command) throw new Error(`No command ${id}`);
  return command;
}

/** Runs a command unless it is disabled. Its button or menu entry shows the reason. */
export function runCommand(editor: ArchicadEditor, command: EditorCommand): void {
  if (commandState(command, commandContext(editor.store.getState())).disabled) return;
  if (command.idleOnly && editor.store.getState().petPalette) editor.tools.stop('cancel');
  actionOf(command)?.(editor);
}
