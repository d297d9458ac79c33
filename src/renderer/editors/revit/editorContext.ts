import { createContext, useContext } from 'react';
import { useStore } from 'zustand';
import type {
  RevitDocActions,
  RevitDocState,
  RevitDocStore,
  RevitEditor,
  RevitEditsController,
  RevitToolHost,
} from './editorTypes';

export const RevitEditorContext = createContext<RevitEditor | null>(null);

/** Returns the editor of the tab that contains the component. */
export function useRevitEditor(): RevitEditor {
  const editor = useContext(RevitEditorContext);
  if (!editor) throw new Error('useRevitEditor must be used inside a RevitViewer');
  return editor;
}

/** Selects a value from the editor's state, and renders the component again when the value changes. */
export const useRevit = <Value>(selector: (state: RevitDocState & RevitDocActions) => Value): Value =>
  useStore(useRevitEditor().store, selector);

export const useRevitStore = (): RevitDocStore => useRevitEditor().store;
export const useRevitEdits = (): RevitEditsController => useRevitEditor().edits;
export const useRevitTools = (): RevitToolHost => useRevitEditor().tools;
