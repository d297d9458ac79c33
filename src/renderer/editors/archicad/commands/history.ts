import { RedoIcon, UndoIcon } from '../chrome/icons/editing';
import { archicadUndoCan, shortUndoLabel } from '../edits/labels';
import { CHANGES, commandList, WRITES } from './kit';

export const historyCommands = commandList([
  {
    id: 'edit.undo',
    label: 'Undo',
    icon: UndoIcon,
    keys: ['Mod+Z'],
    ...WRITES,
    about: ({ undo }) => undo.undoLabel && shortUndoLabel(undo.undoLabel),
    refusal: ({ undo }) => (undo.canUndo ? null : 'nothing to undo'),
    warning({ undo }) {
      if (undo.undoBlocked) return `Dolva cannot undo this step; ${archicadUndoCan()}`;
      return undo.undoChanged ? 'these elements changed in Archicad since; Dolva asks first' : null;
    },
    run: ({ edits }) => void edits.undo(),
  },
  {
    id: 'edit.redo',
    label: 'Redo',
    icon: RedoIcon,
    keys: ['Mod+Shift+Z', 'Mod+Y'],
    ...WRITES,
    about: ({ undo }) => undo.redoLabel && shortUndoLabel(undo.redoLabel),
    refusal: ({ undo }) => (undo.canRedo ? null : 'nothing to redo'),
    run: ({ edits }) => void edits.redo(),
  },
  {
    id: 'edit.repeat',
    label: 'Repeat',
    ...CHANGES,
    about: ({ repeat }) => repeat,
    refusal: ({ repeat }) => (repeat === null ? 'drag, rotate, mirror or multiply something first' : null),
    run({ store, edits }) {
      const { lastTransform } = store.getState();
      if (lastTransform) void edits.runEdit(lastTransform);
    },
  },
]);
