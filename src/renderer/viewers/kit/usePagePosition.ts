import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import type { KeptView } from './keptView';
import { CORNER, pageAt, pagesOf, placeAt, showPlace } from './pagePlace';

/** Space in pixels above a page after jumping to it. */
const OFFSET = 16;

/** Wider pages further down, such as tables in landscape format, make the column wider than the first page. */
function centreFirstPage(view: HTMLElement): void {
  const page = pagesOf(view)[0]?.getBoundingClientRect();
  if (!page) return;
  const { left, width } = view.getBoundingClientRect();
  view.scrollLeft += page.left + page.width / 2 - (left + width / 2);
}

/**
 * Returns the number of the page being read, starting at 1. Restores the kept position when the pages are
 * ready, and updates it afterwards.
 */
export function usePagePosition(viewRef: RefObject<HTMLElement | null>, kept: KeptView, ready: boolean) {
  const [page, setPage] = useState(1);
  /**
   * Scroll position after a jump. Until the user scrolls, the target counts as the page being read, even if
   * the view shows more of another page, as at the end of a document.
   */
  const jumpedTo = useRef<number | null>(null);

  useLayoutEffect(() => {
    const view = viewRef.current;
    if (!ready || !view) return;
    if (kept.place) showPlace(view, pagesOf(view), kept.place, CORNER);
    else centreFirstPage(view);
    let frame = 0;
    const follow = () => {
      frame = 0;
      const pages = pagesOf(view);
      kept.place = placeAt(view, pages, CORNER);
      if (view.scrollTop !== jumpedTo.current) setPage(pageAt(view, pages, view.clientHeight / 3) + 1);
    };
    const onScroll = () => {
      frame ||= requestAnimationFrame(follow);
    };
    follow();
    view.addEventListener('scroll', onScroll, { passive: true });
    return () => {
      cancelAnimationFrame(frame);
      view.removeEventListener('scroll', onScroll);
    };
  }, [viewRef, kept, ready]);

  const goTo = (wanted: number) => {
    const view = viewRef.current;
    if (!view) return;
    const pages = pagesOf(view);
    const next = Math.min(pages.length, Math.max(1, wanted));
    const top = pages[next - 1]?.getBoundingClientRect().top ?? 0;
    view.scrollBy({ top: top - view.getBoundingClientRect().top - OFFSET, behavior: 'instant' });
    jumpedTo.current = view.scrollTop;
    // Pages whose size is still being read would otherwise move the view back.
    kept.place = placeAt(view, pages, CORNER);
    setPage(next);
  };
  return { page, goTo };
}
