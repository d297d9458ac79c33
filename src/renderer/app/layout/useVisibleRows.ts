import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

const ROWS_AROUND = 8;

export interface VisibleRows<Box extends HTMLElement> {
  /** Belongs on the box that scrolls. */
  readonly ref: RefObject<Box | null>;
  readonly first: number;
  /** One past the last row to draw. */
  readonly end: number;
  /** Scrolls no further than needed. */
  reveal(row: number): void;
}

interface Range {
  readonly first: number;
  /** One past the last. */
  readonly end: number;
}

/** What of a long box is in view, told anew whenever it scrolls or changes its size. */
export function useRangeInView(
  ref: RefObject<HTMLElement | null>,
  /** Must keep its identity as long as its answers stay the same. */
  rangeOf: (box: HTMLElement) => Range,
): Range {
  const [range, setRange] = useState<Range>({ first: 0, end: 0 });

  useLayoutEffect(() => {
    const box = ref.current;
    if (!box) return;
    const measure = () => {
      const { first, end } = rangeOf(box);
      // Most scroll events leave the range as it is, and then nothing is drawn again.
      setRange((before) => (before.first === first && before.end === end ? before : { first, end }));
    };
    measure();
    const size = new ResizeObserver(measure);
    size.observe(box);
    // Drawn in the same frame, or a quick scroll shows a gap.
    const scrolled = () => flushSync(measure);
    box.addEventListener('scroll', scrolled, { passive: true });
    return () => {
      size.disconnect();
      box.removeEventListener('scroll', scrolled);
    };
  }, [ref, rangeOf]);

  return range;
}

/** Which rows of a long list of equal rows to draw: those in view and a few around them. */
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
