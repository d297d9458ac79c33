import { type RefObject, useEffect, useRef } from 'react';

/** Puts the keyboard into a screen's first field when the screen appears. */
export function useFocusOnShow(): RefObject<HTMLInputElement | null> {
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => field.current?.focus(), []);
  return field;
}
