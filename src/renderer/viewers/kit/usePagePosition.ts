import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import type { KeptView } from './keptView';
import { CORNER, pageAt, pagesOf, placeAt, showPlace } from './pagePlace';

/** Left free above a page that was jumped to. */
const OFFSET = 16;

/** Which page is read, from 1. Once the pages are there, the kept place shows again and is followed. */
export function usePagePosition(viewRef: RefObject<HTMLElement | null>, kept: KeptView, ready: boolean) {
  const [page, setPage] = useState(1);
  /** Where a jump ended. Its page counts as read even where the view holds others, as at the document's end. */
  const jumpedTo = useRef<number | null>(null);

  useLayoutEffect(() => {
    const view = viewRef.current;
    if (!ready || !view) return;
    showPlace(view, pagesOf(view), kept.place, CORNER);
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
    setPage(next);
  };
  return { page, goTo };
}
