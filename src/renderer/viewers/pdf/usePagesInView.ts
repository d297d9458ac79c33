import { type RefObject, useEffect, useState } from 'react';

const MARGIN = '400px 0px';
/** Number of pages outside the visible area that keep their drawing and text. */
const KEPT = 8;

export interface PagesInView {
  /** Indices of the pages in or near the visible area. */
  readonly near: ReadonlySet<number>;
  /** Indices of the pages that keep their drawing and text. */
  readonly kept: ReadonlySet<number>;
}

export function usePagesInView(
  viewRef: RefObject<HTMLElement | null>,
  columnRef: RefObject<HTMLElement | null>,
  firstPage: number,
): PagesInView {
  const [pages, setPages] = useState<PagesInView>(() => {
    // The first page is drawn without waiting for the observer.
    const near = new Set([firstPage]);
    return { near, kept: near };
  });
  useEffect(() => {
    const column = columnRef.current;
    if (!column) return;
    const observer = new IntersectionObserver(
      (changes) =>
        setPages(({ near: before, kept }) => {
          const near = new Set(before);
          for (const { target, isIntersecting } of changes) {
            const index = Number((target as HTMLElement).dataset.page) - 1;
            if (isIntersecting) near.add(index);
            else near.delete(index);
          }
          const left = [...kept].filter((index) => !near.has(index));
          const selected = left.filter((index) => isSelected(column.children[index]));
          return { near, kept: new Set([...selected, ...left.slice(-KEPT), ...near]) };
        }),
      { root: viewRef.current, rootMargin: MARGIN },
    );
    for (const page of column.children) observer.observe(page);
    return () => observer.disconnect();
  }, [viewRef, columnRef]);
  return pages;
}

/**
 * Whether a page contains an end of the selection, which would be lost if the text layer were removed. A click
 * also counts, because the user can select from there with the Shift key.
 */
function isSelected(page: Element | undefined): boolean {
  const { anchorNode = null, focusNode = null } = document.getSelection() ?? {};
  return page !== undefined && (page.contains(anchorNode) || page.contains(focusNode));
}
