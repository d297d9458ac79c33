import { useState } from 'react';
import type { Read } from '../../../../../shared/read';
import { useArchicad } from '../../editorContext';

/**
 * State for the user's input in a dialog. It survives a reload of the page and ends when the dialog closes.
 * `read` validates stored input, because another version of the app may have written it.
 */
export function useEntered<Value extends object | null>(
  name: string,
  read: Read<NonNullable<Value>>,
  empty: NoInfer<Value>,
): readonly [Value, (value: Value) => void] {
  const { store } = useArchicad();
  const [value, setValue] = useState<Value>(() => read(store.getState().entered[name]) ?? empty);
  const enter = (next: Value) => {
    setValue(next);
    store.getState().enter(name, next);
  };
  return [value, enter];
}
