import { type RefObject, useEffect } from 'react';

/** Long enough that a key on its way to something else does not answer a question nobody has read. */
const READING_MS = 300;

/** The message box that has the focus, if it is empty; null for any other place that may be in use. */
function emptyMessageBox(): HTMLElement | null {
  const composer = document.activeElement?.closest('[data-composer]');
  const box = composer?.querySelector<HTMLElement>('[role=textbox]');
  return box?.textContent === '' ? box : null;
}

function isInView(element: Element): boolean {
  const { left, top, width, height } = element.getBoundingClientRect();
  const there = document.elementFromPoint(left + width / 2, top + height / 2);
  return there !== null && (element.contains(there) || there.contains(element));
}

/**
 * Moves the focus to something that waits for the person, so that one key answers it: only when it is in
 * view, and only from the page itself or an empty message box. The box gets it back afterwards, or as soon
 * as the person writes.
 */
export function useGateFocus(target: RefObject<HTMLElement | null>, waiting: boolean): void {
  useEffect(() => {
    const element = target.current;
    if (!waiting || !element) return;
    let box: HTMLElement | null = null;
    const timer = setTimeout(() => {
      box = emptyMessageBox();
      const free = box !== null || document.activeElement === document.body;
      if (free && isInView(element)) element.focus({ preventScroll: true });
    }, READING_MS);
    const wrote = ({ key, ctrlKey, metaKey, altKey, target: on }: KeyboardEvent) => {
      const letter = /^\S$/u.test(key) && !ctrlKey && !metaKey && !altKey;
      if (letter && on === element && !(element instanceof HTMLTextAreaElement)) box?.focus();
    };
    element.addEventListener('keydown', wrote);
    return () => {
      clearTimeout(timer);
      element.removeEventListener('keydown', wrote);
      const { activeElement } = document;
      if (activeElement === document.body || element.contains(activeElement)) box?.focus();
    };
  }, [target, waiting]);
}
