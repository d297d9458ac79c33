import { createContext, useContext } from 'react';
import { useStore } from 'zustand';
import type { ArchicadEditor, ArchicadEditorActions, ArchicadEditorState } from './editorTypes';

export const ArchicadEditorContext = createContext<ArchicadEditor | null>(null);

/** The editor of the tab that the component is in. */
export function useArchicad(): ArchicadEditor {
  const editor = useContext(ArchicadEditorContext);
  if (!editor) throw new Error('useArchicad must be used inside an ArchicadEditor');
  return editor;
}

export function useArchicadSelector<Value>(
  selector: (state: ArchicadEditorState & ArchicadEditorActions) => Value,
): Value {
  return useStore(useArchicad().store, selector);
}
