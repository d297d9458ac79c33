import { type RefObject, useEffect } from 'react';

const CONTROLS = 'a[href], button:not(:disabled), input, textarea, [tabindex="0"]';

/**
 * Makes an element with many buttons a single stop of the Tab key. Enter moves the focus to the first control
 * of its last entry, and Escape back to the element.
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
      // The browser looks for the next element right after this handler, and skips inert ones.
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
