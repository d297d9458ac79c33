import { type RefObject, useEffect } from 'react';

/** So long nobody may have pressed a key: one on its way to something else must not answer a question unread. */
const REST_MS = 2_000;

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
 * view, only from the page itself or an empty message box, and only once the keys have rested. The box gets it
 * back as soon as the person writes, or after the answer (`useKeyboardBack`).
 */
export function useGateFocus(target: RefObject<HTMLElement | null>, waiting: boolean): void {
  useEffect(() => {
    const element = target.current;
    if (!waiting || !element) return;
    let box: HTMLElement | null = null;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const take = () => {
      document.removeEventListener('keydown', afterRest, true);
      box = emptyMessageBox();
      // The page, or the conversation around it.
      const free = box !== null || document.activeElement?.contains(element) === true;
      if (free && isInView(element)) element.focus({ preventScroll: true });
    };
    const afterRest = () => {
      clearTimeout(timer);
      timer = setTimeout(take, REST_MS);
    };
    document.addEventListener('keydown', afterRest, true);
    afterRest();
    const wrote = ({ key, ctrlKey, metaKey, altKey, target: on }: KeyboardEvent) => {
      const letter = /^\S$/u.test(key) && !ctrlKey && !metaKey && !altKey;
      if (letter && on === element && !(element instanceof HTMLTextAreaElement)) box?.focus();
    };
    element.addEventListener('keydown', wrote);
    return () => {
      clearTimeout(timer);
      document.removeEventListener('keydown', afterRest, true);
      element.removeEventListener('keydown', wrote);
    };
  }, [target, waiting]);
}
