import { type RefObject, useEffect, useState } from 'react';

const MARGIN = '400px 0px';
/** How many pages keep their drawing and text after they have left the view. */
const KEPT = 8;

export interface PagesInView {
  /** Indexes of the pages in or near the view. */
  readonly near: ReadonlySet<number>;
  /** These, and those that left it last. */
  readonly kept: ReadonlySet<number>;
}

export function usePagesInView(
  viewRef: RefObject<HTMLElement | null>,
  columnRef: RefObject<HTMLElement | null>,
  firstPage: number,
): PagesInView {
  const [pages, setPages] = useState<PagesInView>(() => {
    // Without waiting for the observer.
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

/** A selection would lose what goes from under it. */
function isSelected(page: Element | undefined): boolean {
  const selection = document.getSelection();
  return page !== undefined && selection?.isCollapsed === false && selection.containsNode(page, true);
}
