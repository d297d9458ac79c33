import { type RefObject, useEffect } from 'react';
import { focusMessageBox } from '../panel/focusMessageBox';

/**
 * The buttons and fields of a card go with its answer. If one of them had the keyboard, it returns to the
 * message, so that nobody types into nothing.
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
      const wentAlong = activeElement === document.body && left instanceof Element && !left.isConnected;
      if (wentAlong || element.contains(activeElement)) focusMessageBox();
    };
  }, [card, waiting]);
}
