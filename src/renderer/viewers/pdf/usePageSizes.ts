import { type RefObject, useEffect, useState } from 'react';
import type { PdfDocument } from './PdfDocument';
import { runNearestFirst } from './runNearestFirst';
import type { PageSize } from './worker/calls';

const AT_ONCE = 100;

/**
 * Returns the sizes of all pages. Until they are read, each page has the size of the first, which is correct
 * for most documents but not for plan sets.
 */
export function usePageSizes(
  pdf: PdfDocument,
  columnRef: RefObject<HTMLElement | null>,
): readonly PageSize[] {
  const { pageCount, pageSize } = pdf;
  const [sizes, setSizes] = useState<readonly PageSize[]>(() => Array(pageCount).fill(pageSize));
  useEffect(() => {
    const column = columnRef.current;
    if (!column) return;
    const stop = new AbortController();
    const isOther = ({ width, height }: PageSize) => width !== pageSize.width || height !== pageSize.height;
    const measure = async (first: number) => {
      const found = await pdf.sizes(first + 1, Math.min(AT_ONCE, pageCount - first));
      if (found.some(isOther)) setSizes((known) => known.toSpliced(first, found.length, ...found));
    };
    for (let first = 1; first < pageCount; first += AT_ONCE) {
      // Reading fails when the document is closed, which is harmless.
      runNearestFirst(column, stop.signal, () => measure(first)).catch(() => {});
    }
    return () => stop.abort();
  }, [pdf, pageCount, pageSize, columnRef]);
  return sizes;
}
