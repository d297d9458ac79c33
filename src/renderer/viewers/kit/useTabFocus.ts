import { type RefObject, useLayoutEffect } from 'react';
import { selectFromKeyboard } from './selection/selectFromKeyboard';

/** Matches tools that only act on the document. A tool with a menu needs the focus for it. */
const TOOLS = '[data-slot=viewer-toolbar] button:not([aria-haspopup])';

/**
 * Passes the focus of the tab on to the element that scrolls the document or uses its keys, so that the user
 * can read on with the keyboard without clicking into the document first. An element that is still hidden
 * isn't ready.
 */
export function useTabFocus(ref: RefObject<HTMLElement | null>, isReady = true): void {
  useLayoutEffect(() => {
    const element = ref.current;
    const panel = panelOf(element);
    if (!isReady || !element || !panel) return;
    const take = () => element.focus({ preventScroll: true });
    const leaveTool = (event: MouseEvent) => {
      if (!(event.target instanceof Element && event.target.closest(TOOLS))) return;
      event.preventDefault();
      if (!panel.contains(document.activeElement)) take();
    };
    const select = (event: KeyboardEvent) => selectFromKeyboard(event, element);
    element.tabIndex = 0;
    element.dataset.tabFocus = '';
    if (document.activeElement === panel) take();
    element.addEventListener('keydown', select);
    panel.addEventListener('focus', take);
    panel.addEventListener('mousedown', leaveTool);
    return () => {
      element.removeEventListener('keydown', select);
      panel.removeEventListener('focus', take);
      panel.removeEventListener('mousedown', leaveTool);
    };
  }, [ref, isReady]);

  useLayoutEffect(() => {
    const element = ref.current;
    const panel = panelOf(element);
    return () => {
      // The tab keeps the focus for the next version of a file that has changed.
      if (element?.contains(document.activeElement)) panel?.focus({ preventScroll: true });
    };
  }, [ref]);
}

function panelOf(element: Element | null): HTMLElement | null {
  return element?.closest<HTMLElement>('[role=tabpanel]') ?? null;
}
