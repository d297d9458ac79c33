import { createContext, useContext, useState } from 'react';
import { useStore } from 'zustand';
import type { ArchicadEditor, ArchicadEditorActions, ArchicadEditorState } from './editorTypes';

export const ArchicadEditorContext = createContext<ArchicadEditor | null>(null);

/** Returns the editor of the tab that contains the component. */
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

/** State of a single dialog or palette. It is kept after closing, for as long as the tab is open. */
export function useTabMemory<Value>(
  ofTabs: WeakMap<ArchicadEditor, Value>,
  initial: Value,
): readonly [Value, (value: Value) => void] {
  const editor = useArchicad();
  const [value, setValue] = useState(() => ofTabs.get(editor) ?? initial);
  const remember = (next: Value) => {
    ofTabs.set(editor, next);
    setValue(next);
  };
  return [value, remember];
}
