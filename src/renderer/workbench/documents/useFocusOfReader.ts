import { type RefObject, useEffect } from 'react';
import { activeTabOf, EditorTabsStore } from '../../app/tabs/EditorTabsStore';
import { focusDocument } from '../../app/tabs/focusDocument';

/**
 * Passes the focus on when another document covers the focused one, such as the target of a link. Otherwise, no
 * element would have the focus.
 */
export function useFocusOfReader(documents: RefObject<HTMLElement | null>): void {
  useEffect(
    () =>
      EditorTabsStore.subscribe((state, previous) => {
        const isOther = activeTabOf(state)?.id !== activeTabOf(previous)?.id;
        // The page still shows the previous document here.
        if (!isOther || !documents.current?.contains(document.activeElement)) return;
        requestAnimationFrame(() => {
          // The browser takes the focus from inert elements only after this callback.
          if (document.activeElement?.matches('body, [inert], [inert] *')) focusDocument();
        });
      }),
    [documents],
  );
}
