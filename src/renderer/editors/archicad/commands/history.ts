import { commandList } from './commandList';
import { CHANGES, WRITES } from './flags';

export const historyCommands = commandList([
  { id: 'edit.undo', label: 'Undo', keys: ['Mod+Z'], ...WRITES, run: ({ edits }) => void edits.undo() },
  {
    id: 'edit.redo',
    label: 'Redo',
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
