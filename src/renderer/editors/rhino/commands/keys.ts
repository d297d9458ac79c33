import type { Command } from '../../../kit/commands/command';
import { commandOfKey } from '../../../kit/commands/command';
import { typesCharacter } from '../../../kit/commands/keys';
import type { RhinoTabEditor } from '../root/editors';

const command = (
  id: string,
  label: string,
  keys: NonNullable<Command['keys']>,
  run: (editor: RhinoTabEditor) => void,
  when: (editor: RhinoTabEditor) => boolean = () => true,
): Command<RhinoTabEditor> => ({ id, label, keys, run, when });

const hasSelection = ({ store, runner }: RhinoTabEditor) =>
  !runner.running && store.getState().selected.size > 0;

const undo = command('undo', 'Undo', ['Mod+Z'], ({ context }) => void context.undo());
const redo = command('redo', 'Redo', ['Mod+Shift+Z', 'Mod+Y'], ({ context }) => void context.redo());
const save = command('save', 'Save in Rhino', ['Mod+S'], ({ edits }) => void edits.save());

const COMMANDS: readonly Command<RhinoTabEditor>[] = [
  undo,
  redo,
  save,
  command(
    'cancel',
    'Cancel',
    ['Escape'],
    ({ runner }) => runner.cancel(),
    ({ runner }) => runner.running,
  ),
  command(
    'stopPlacing',
    'Cancel',
    ['Escape'],
    ({ store }) => store.getState().setPlacing(null),
    ({ store }) => store.getState().placing !== null,
  ),
  command('selectAll', 'Select All', ['Mod+A'], ({ context }) => context.selectAll()),
  command('deselect', 'Deselect', ['Escape'], ({ context }) => context.select([]), hasSelection),
  command('delete', 'Delete', ['Delete', 'Backspace'], deleteSelection, hasSelection),
  command('enter', 'Enter', ['Enter', 'Space'], (editor) => editor.pressEnter(), canEnter),
];

/**
 * Whether Enter may answer the running command or repeat the last one. While Rhino runs a command, the
 * command line is disabled. Text typed then is lost, and its Enter must not start anything.
 */
function canEnter({ store, runner }: RhinoTabEditor): boolean {
  return runner.asks || store.getState().command?.active !== true;
}

function deleteSelection({ context, edits }: RhinoTabEditor): void {
  const ids = context.selection();
  if (ids.length > 0) void edits.run('Delete', [{ op: 'rh.delete', ids }]);
}

/** Handles a key pressed over the document. Returns whether it was used. */
export function onRhinoKey(editor: RhinoTabEditor, event: KeyboardEvent): boolean {
  const pressed = commandOfKey(COMMANDS, event, editor);
  if (pressed) {
    pressed.run(editor);
    return true;
  }
  // The field is focused before the browser inserts the letter. Returning true would suppress the letter.
  if (typesCharacter(event)) editor.focusCommandInput();
  return false;
}
