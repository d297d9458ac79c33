import { Redo2, Save, Undo2 } from 'lucide-react';
import type { EditorCommand } from '../editorTypes';

export const historyCommands: readonly EditorCommand[] = [
  {
    id: 'edit.undo',
    label: 'Undo',
    icon: Undo2,
    keys: ['Mod+Z'],
    write: true,
    run: ({ edits }) => void edits.undo(),
  },
  {
    id: 'edit.redo',
    label: 'Redo',
    icon: Redo2,
    keys: ['Mod+Shift+Z', 'Mod+Y'],
    write: true,
    run: ({ edits }) => void edits.redo(),
  },
  {
    id: 'file.save',
    label: 'Save',
    icon: Save,
    keys: ['Mod+S'],
    project: true,
    run: ({ edits }) => void edits.save(),
  },
];
