import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

const ROWS_AROUND = 8;

export interface VisibleRows<Box extends HTMLElement> {
  /** Ref for the scrolling element. */
  readonly ref: RefObject<Box | null>;
  readonly first: number;
  /** Index after the last row to draw. */
  readonly end: number;
  /** Scrolls a row into view by the smallest possible distance. */
  reveal(row: number): void;
}

interface Range {
  readonly first: number;
  /** Index after the last visible item. */
  readonly end: number;
}

/** Returns the range of items that are visible in a scrolling element. Updates on scroll and resize. */
export function useRangeInView(
  ref: RefObject<HTMLElement | null>,
  /** Computes the range. Must be memoized, because a new function attaches all listeners again. */
  rangeOf: (box: HTMLElement) => Range,
): Range {
  const [range, setRange] = useState<Range>({ first: 0, end: 0 });

  useLayoutEffect(() => {
    const box = ref.current;
    if (!box) return;
    const measure = () => {
      const { first, end } = rangeOf(box);
      // Most scroll events don't change the range, so they need no render.
      setRange((before) => (before.first === first && before.end === end ? before : { first, end }));
    };
    measure();
    const size = new ResizeObserver(measure);
    size.observe(box);
    // Rendered synchronously, because fast scrolling would otherwise show a gap.
    const scrolled = () => flushSync(measure);
    box.addEventListener('scroll', scrolled, { passive: true });
    return () => {
      size.disconnect();
      box.removeEventListener('scroll', scrolled);
    };
  }, [ref, rangeOf]);

  return range;
}

/**
 * Returns which rows of a long list to draw: the visible ones and a few around them. All rows must have the
 * same height.
 */
export function useVisibleRows<Box extends HTMLElement = HTMLDivElement>(
  count: number,
  rowHeight: number,
): VisibleRows<Box> {
  const ref = useRef<Box>(null);
  const range = useRangeInView(
    ref,
    useCallback(
      ({ scrollTop, clientHeight }) => ({
        first: Math.max(0, Math.floor(scrollTop / rowHeight) - ROWS_AROUND),
        end: Math.min(count, Math.ceil((scrollTop + clientHeight) / rowHeight) + ROWS_AROUND),
      }),
      [count, rowHeight],
    ),
  );

  const reveal = useCallback(
    (row: number) => {
      const box = ref.current;
      if (!box || row < 0) return;
      const top = row * rowHeight;
      if (top < box.scrollTop) box.scrollTop = top;
      else if (top + rowHeight > box.scrollTop + box.clientHeight) {
        box.scrollTop = top + rowHeight - box.clientHeight;
      }
    },
    [rowHeight],
  );

  return { ref, first: range.first, end: Math.min(range.end, count), reveal };
}
