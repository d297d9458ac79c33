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

/** The editor of the tab that the component is in. */
export function useRevitEditor(): RevitEditor {
  const editor = useContext(RevitEditorContext);
  if (!editor) throw new Error('useRevitEditor must be used inside a RevitViewer');
  return editor;
}

/** Some of what the editor knows; the component is drawn again when that changes. */
export const useRevit = <Value>(selector: (state: RevitDocState & RevitDocActions) => Value): Value =>
  useStore(useRevitEditor().store, selector);

export const useRevitStore = (): RevitDocStore => useRevitEditor().store;
export const useRevitEdits = (): RevitEditsController => useRevitEditor().edits;
export const useRevitTools = (): RevitToolHost => useRevitEditor().tools;
