import { FitIcon } from '../chrome/icons/editing';
import type { EditorCommand } from '../editorTypes';
import { commandList } from './commandList';
import { elementCommands } from './elements';
import { historyCommands } from './history';
import { selectingCommands } from './selecting';
import { viewCommands } from './views';

const ofMenus = [...historyCommands, ...selectingCommands, ...elementCommands, ...viewCommands];

/** A button for a command of the menus. */
function button<const Name extends string>(
  name: Name,
  menuCommand: (typeof ofMenus)[number]['id'],
  changes: Partial<Omit<EditorCommand, 'id'>> = {},
): EditorCommand<`std.${Name}`> {
  const command = ofMenus.find(({ id }) => id === menuCommand);
  if (!command) throw new Error(`No command ${menuCommand}`);
  const { keys, ...rest } = command;
  return { ...rest, id: `std.${name}`, ...changes };
}

export const toolbarCommands = commandList([
  button('home', 'view.fit', { icon: FitIcon }),
  button('undo', 'edit.undo', { keys: ['Mod+Z'] }),
  button('redo', 'edit.redo', { keys: ['Mod+Shift+Z'] }),
  button('findSelect', 'edit.findSelect', { label: 'Find & Select' }),
  button('groups', 'edit.suspendGroups'),
  button('trim', 'edit.trim'),
  // On a plan it asks for the elements once the line is drawn.
  button('split', 'edit.split', { needsSelection: false, selectionIn: ['layout', 'other'] }),
  button('adjust', 'edit.adjust'),
  button('intersect', 'edit.intersect'),
  button('fillet', 'edit.fillet'),
  button('resize', 'edit.resize'),
  button('trimRoof', 'design.trim'),
  button('drag', 'edit.drag'),
  button('rotate', 'edit.rotate'),
  button('mirror', 'edit.mirror'),
  button('multiply', 'edit.multiply'),
]);
