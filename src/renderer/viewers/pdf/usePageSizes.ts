import { useEffect, useState } from 'react';
import { type OpenPdf, type PageSize, sizeOf } from './pdfjs';

const AT_ONCE = 50;

/** The size of every page, by its index. Plan sets mix formats; most other documents don't. */
export function usePageSizes({ doc, pageSize }: OpenPdf): readonly PageSize[] {
  const [sizes, setSizes] = useState<readonly PageSize[]>(() => Array(doc.numPages).fill(pageSize));
  useEffect(() => {
    let current = true;
    const measure = async () => {
      for (let first = 1; current && first < doc.numPages; first += AT_ONCE) {
        const count = Math.min(AT_ONCE, doc.numPages - first);
        const found = await Promise.all(
          Array.from({ length: count }, (_, at) => doc.getPage(first + at + 1).then(sizeOf, () => pageSize)),
        );
        const differs = found.some(
          ({ width, height }) => width !== pageSize.width || height !== pageSize.height,
        );
        if (current && differs) setSizes((known) => known.toSpliced(first, count, ...found));
      }
    };
    void measure();
    return () => {
      current = false;
    };
  }, [doc, pageSize]);
  return sizes;
}
