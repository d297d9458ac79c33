import type { RefObject } from 'react';
import { flushSync } from 'react-dom';

/** Makes a change that may remove the focused control, and then focuses another one. */
export function focusAfter(change: () => void, control: RefObject<HTMLElement | null>): void {
  flushSync(change);
  if (document.activeElement === document.body) control.current?.focus();
}
