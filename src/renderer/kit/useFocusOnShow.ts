import { type RefObject, useEffect, useRef } from 'react';

/** Returns a ref for a field that gets the focus when it appears, and again when it is no longer disabled. */
export function useFocusOnShow(disabled = false): RefObject<HTMLInputElement | null> {
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (!disabled) field.current?.focus();
  }, [disabled]);
  return field;
}
