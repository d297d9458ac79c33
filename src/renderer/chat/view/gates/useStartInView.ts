import { type RefObject, useEffect } from 'react';

/** Sent before the scroll, so that the thread doesn't return to its end. */
export const START_IN_VIEW = 'start-in-view';

/**
 * Scrolls to the beginning of an element that is longer than the view, if only its end is visible when it appears.
 * The thread follows its end, but users read from the beginning.
 */
export function useStartInView(target: RefObject<HTMLElement | null>, isWanted: boolean): void {
  useEffect(() => {
    const element = target.current;
    if (!isWanted || !element) return;
    // The observer’s first report comes after the thread has scrolled to its end.
    const observer = new IntersectionObserver(([entry]) => {
      if (!entry?.isIntersecting) return;
      observer.disconnect();
      if (entry.intersectionRect.top <= entry.boundingClientRect.top) return;
      element.dispatchEvent(new Event(START_IN_VIEW, { bubbles: true }));
      element.scrollIntoView({ block: 'start' });
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [target, isWanted]);
}
