import { createContext, useContext, useSyncExternalStore } from 'react';
import { useStore } from 'zustand';
import type { RhinoDocActions, RhinoDocState, RhinoEditor, RhinoEngine } from './editorTypes';

export const RhinoStoreContext = createContext<RhinoEditor | null>(null);

/** Returns the viewer of the current tab. */
export function useRhino(): RhinoEditor {
  const editor = useContext(RhinoStoreContext);
  if (!editor) throw new Error('RhinoStoreContext is missing');
  return editor;
}

export const useRhinoStore = () => useRhino().store;

export function useRhinoState<Value>(selector: (state: RhinoDocState & RhinoDocActions) => Value): Value {
  return useStore(useRhinoStore(), selector);
}

/** Returns the 3D views, or null until they are ready. */
export function useRhinoEngine(): RhinoEngine | null {
  const { engine, engineChanged } = useRhino();
  return useSyncExternalStore(engineChanged.on, engine);
}
