import { type RefObject, useContext, useEffect } from 'react';
import { ChatInFront } from './ChatInFront';

/**
 * Time in ms without a key press before the focus moves. Otherwise a key that was meant for something else
 * could answer an unread question.
 */
const REST_MS = 2_000;

/** Returns the focused message box if it is empty. Returns null if anything else may be in use. */
function emptyMessageBox(): HTMLElement | null {
  const composer = document.activeElement?.closest('[data-composer]');
  const box = composer?.querySelector<HTMLElement>('[role=textbox]');
  return box?.textContent === '' ? box : null;
}

function isInView(element: Element): boolean {
  const { left, top, width, height } = element.getBoundingClientRect();
  const elementAtCentre = document.elementFromPoint(left + width / 2, top + height / 2);
  return elementAtCentre !== null && (element.contains(elementAtCentre) || elementAtCentre.contains(element));
}

/**
 * Moves the focus to a request that waits for the user, so that a single key answers it. This only happens if
 * the request is in view, if the focus is on the page or in an empty message box, and once no key has been
 * pressed for a while. A request in a chat behind others waits until its chat is in front. The focus returns
 * when the user begins to type, or after the answer (`useFocusReturn`).
 */
export function useGateFocus(target: RefObject<HTMLElement | null>, waiting: boolean): void {
  const isInFront = useContext(ChatInFront);
  useEffect(() => {
    const element = target.current;
    if (!waiting || !isInFront || !element) return;
    let box: HTMLElement | null = null;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const take = () => {
      document.removeEventListener('keydown', afterRest, true);
      box = emptyMessageBox();
      // The focus is on the page or on the conversation around the element.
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
  }, [target, waiting, isInFront]);
}
