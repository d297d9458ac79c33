import { createContext, useContext, useSyncExternalStore } from 'react';
import { useStore } from 'zustand';
import type { RhinoDocActions, RhinoDocState, RhinoEditor, RhinoEngine } from './editorTypes';

export const RhinoStoreContext = createContext<RhinoEditor | null>(null);

/** The viewer of the tab that the component is in. */
export function useRhino(): RhinoEditor {
  const editor = useContext(RhinoStoreContext);
  if (!editor) throw new Error('RhinoStoreContext is missing');
  return editor;
}

export const useRhinoStore = () => useRhino().store;

export function useRhinoState<Value>(selector: (state: RhinoDocState & RhinoDocActions) => Value): Value {
  return useStore(useRhinoStore(), selector);
}

/** Null until the views stand. */
export function useRhinoEngine(): RhinoEngine | null {
  const { engine, engineChanged } = useRhino();
  return useSyncExternalStore(engineChanged.on, engine);
}
