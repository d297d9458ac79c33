import { type RefObject, useEffect } from 'react';
import { focusMessageBox } from '../panel/focusMessageBox';

/**
 * Moves the focus to the message box when a card has been answered, if it was on a button or field that the
 * card no longer shows. Otherwise the user would type into nothing.
 */
export function useFocusReturn(card: RefObject<HTMLElement | null>, waiting: boolean): void {
  useEffect(() => {
    const element = card.current;
    if (!waiting || !element) return;
    let left: EventTarget | null = null;
    const leave = ({ target }: FocusEvent) => {
      left = target;
    };
    element.addEventListener('focusout', leave);
    return () => {
      element.removeEventListener('focusout', leave);
      const { activeElement } = document;
      const wasRemoved = activeElement === document.body && left instanceof Element && !left.isConnected;
      if (wasRemoved || element.contains(activeElement)) focusMessageBox();
    };
  }, [card, waiting]);
}
