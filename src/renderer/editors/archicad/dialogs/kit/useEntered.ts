import { useState } from 'react';
import { useArchicad } from '../../editorContext';

/** State for the user's input in a dialog. It survives a change of tabs and ends when the dialog closes. */
export function useEntered<Value extends object | null>(
  name: string,
  empty: Value,
): readonly [Value, (value: Value) => void] {
  const { store } = useArchicad();
  // The cast is safe, because only this dialog enters values under this name.
  const [value, setValue] = useState(() => (store.getState().entered[name] as Value | undefined) ?? empty);
  const enter = (next: Value) => {
    setValue(next);
    store.getState().enter(name, next);
  };
  return [value, enter];
}
