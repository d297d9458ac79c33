import type { RefObject } from 'react';
import { flushSync } from 'react-dom';

/** Makes a change that may take the focused control away, and then gives the focus to another one. */
export function focusAfter(change: () => void, control: RefObject<HTMLElement | null>): void {
  flushSync(change);
  if (document.activeElement === document.body) control.current?.focus();
}
