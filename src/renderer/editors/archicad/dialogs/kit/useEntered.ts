import { useState } from 'react';
import type { Read } from '../../../../../shared/read';
import { useArchicad } from '../../editorContext';

/**
 * State of a dialog that holds what somebody has entered: it outlasts the page, and goes as the dialog closes. What
 * was kept may have been written by another version, so `read` checks it.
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
