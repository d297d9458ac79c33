import { type RefObject, useEffect } from 'react';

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
      if (entry.intersectionRect.top > entry.boundingClientRect.top)
        element.scrollIntoView({ block: 'start' });
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [target, isWanted]);
}
