import { useEffect, useState } from 'react';
import type { PdfDocument } from './PdfDocument';
import type { PageSize } from './worker/calls';

const AT_ONCE = 100;

/** The size of every page, by its index. Plan sets mix formats; most other documents don't. */
export function usePageSizes(pdf: PdfDocument): readonly PageSize[] {
  const { pageCount, pageSize } = pdf;
  const [sizes, setSizes] = useState<readonly PageSize[]>(() => Array(pageCount).fill(pageSize));
  useEffect(() => {
    let current = true;
    const measure = async () => {
      for (let first = 1; current && first < pageCount; first += AT_ONCE) {
        const found = await pdf.sizes(first + 1, Math.min(AT_ONCE, pageCount - first));
        const isOther = ({ width, height }: PageSize) =>
          width !== pageSize.width || height !== pageSize.height;
        if (current && found.some(isOther))
          setSizes((known) => known.toSpliced(first, found.length, ...found));
      }
    };
    void measure();
    return () => {
      current = false;
    };
  }, [pdf, pageCount, pageSize]);
  return sizes;
}
