import { type RefObject, useEffect, useRef } from 'react';

/** Puts the keyboard into a first field when it appears, and again after being disabled has taken it away. */
export function useFocusOnShow(disabled = false): RefObject<HTMLInputElement | null> {
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    if (!disabled) field.current?.focus();
  }, [disabled]);
  return field;
}
