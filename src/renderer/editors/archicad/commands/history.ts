import { RedoIcon, UndoIcon } from '../chrome/icons/editing';
import { commandList } from './commandList';
import { CHANGES, WRITES } from './flags';

export const historyCommands = commandList([
  {
    id: 'edit.undo',
    label: 'Undo',
    icon: UndoIcon,
    keys: ['Mod+Z'],
    ...WRITES,
    run: ({ edits }) => void edits.undo(),
  },
  {
    id: 'edit.redo',
    label: 'Redo',
    icon: RedoIcon,
    keys: ['Mod+Shift+Z', 'Mod+Y'],
    ...WRITES,
    run: ({ edits }) => void edits.redo(),
  },
  {
    id: 'edit.repeat',
    label: 'Repeat',
    ...CHANGES,
    run({ store, edits }) {
      const { lastTransform } = store.getState();
      if (lastTransform) void edits.runEdit(lastTransform);
    },
  },
]);
