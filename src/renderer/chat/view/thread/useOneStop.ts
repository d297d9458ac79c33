import { type RefObject, useEffect } from 'react';

const CONTROLS = 'a[href], button:not(:disabled), input, textarea, [tabindex="0"]';

/**
 * Makes a box with many buttons one stop of the Tab key. Enter leads to those of its last entry, and Escape back
 * to the box.
 */
export function useOneStop(box: RefObject<HTMLElement | null>, content: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const stop = box.current;
    const inner = content.current;
    if (!stop || !inner) return;
    const listening = new AbortController();
    const { signal } = listening;
    let isTabbing = false;
    const tab = ({ key, target, shiftKey }: KeyboardEvent) => {
      if (key !== 'Tab') return;
      isTabbing = true;
      // The browser looks for the next stop right after this, and passes what is inert.
      inner.inert = target === stop && !shiftKey;
      setTimeout(() => {
        isTabbing = false;
        inner.inert = false;
      });
    };
    const enter = ({ relatedTarget }: FocusEvent) => {
      const isInside = relatedTarget instanceof Node && stop.contains(relatedTarget);
      if (isTabbing && !isInside) stop.focus({ preventScroll: true });
    };
    const press = (event: KeyboardEvent) => {
      if (event.defaultPrevented) return;
      if (event.key === 'Escape' && event.target !== stop) stop.focus({ preventScroll: true });
      else if (event.key === 'Enter' && event.target === stop) {
        const entries = [...inner.children].reverse();
        const first = entries.map((entry) => entry.querySelector<HTMLElement>(CONTROLS)).find(Boolean);
        first?.focus();
      } else return;
      event.preventDefault();
    };
    window.addEventListener('keydown', tab, { signal, capture: true });
    inner.addEventListener('focusin', enter, { signal });
    stop.addEventListener('keydown', press, { signal });
    return () => listening.abort();
  }, [box, content]);
}
