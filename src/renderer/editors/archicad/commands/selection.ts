import type { EditorCommand } from '../editorTypes';
import { dragTool } from '../tools/drag';

export const selectionCommands: readonly EditorCommand[] = [
  {
    id: 'edit.deselect',
    label: 'Deselect All',
    keys: ['Escape'],
    run: ({ store }) => store.getState().setSelected([]),
  },
  {
    id: 'edit.delete',
    label: 'Delete',
    keys: ['Delete', 'Backspace'],
    write: true,
    needsSelection: true,
    idleOnly: true,
    run: ({ edits }) => edits.deleteSelection(),
  },
  {
    id: 'edit.drag',
    label: 'Drag',
    keys: ['Mod+D'],
    write: true,
    needsSelection: true,
    idleOnly: true,
    run: ({ tools }) => tools.start(dragTool()),
  },
  { id: 'view.fit', label: 'Fit in Window', keys: ['Home'], run: (editor) => editor.canvas()?.fit() },
];
