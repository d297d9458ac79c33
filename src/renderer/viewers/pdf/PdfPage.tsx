import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { type CSSProperties, memo, type RefObject, useEffect, useMemo, useRef, useState } from 'react';
import { PageDrawing } from './PageDrawing';
import { PageText } from './PageText';
import type { PageSize } from './pdfjs';
import { useRegionInView } from './useRegionInView';

/** A whole page takes no more pixels than this; beyond, only what is in view is drawn sharp. */
const MAX_PIXELS = 2 ** 23;

export interface PdfPageProps {
  readonly doc: PDFDocumentProxy;
  readonly pageNumber: number;
  readonly size: PageSize;
  /** Device pixels for each point; trails the zoom. */
  readonly density: number;
  readonly viewRef: RefObject<HTMLElement | null>;
  readonly inView: boolean;
  /** Whether the page has its drawing and text, or is a white sheet. */
  readonly filled: boolean;
}

export const PdfPage = memo(function PdfPage({ filled, ...props }: PdfPageProps) {
  const { pageNumber, size } = props;
  return (
    <div
      data-page={pageNumber}
      className="dolva-pdf-page"
      style={{ '--page-width': size.width, '--page-height': size.height } as CSSProperties}
    >
      {filled && <Content {...props} />}
    </div>
  );
});

function Content({ doc, pageNumber, size, density, viewRef, inView }: Omit<PdfPageProps, 'filled'>) {
  const sheet = useRef<HTMLDivElement>(null);
  const page = usePage(doc, pageNumber);
  const { width, height } = size;
  const whole = useMemo(() => ({ x: 0, y: 0, width, height }), [width, height]);
  const mostDense = Math.sqrt(MAX_PIXELS / (width * height));
  const detail = useRegionInView(sheet, viewRef, {
    size,
    density,
    wanted: inView && density > mostDense,
  });
  return (
    <div ref={sheet} className="absolute inset-0">
      {page && (
        <>
          <PageDrawing page={page} region={whole} density={Math.min(density, mostDense)} active={inView} />
          {detail && <PageDrawing page={page} region={detail} density={density} active={inView} />}
          <PageText page={page} active={inView} />
        </>
      )}
    </div>
  );
}

function usePage(doc: PDFDocumentProxy, pageNumber: number): PDFPageProxy | null {
  const [page, setPage] = useState<PDFPageProxy | null>(null);
  useEffect(() => {
    // A page that can't be had stays white; the others can still be read.
    doc.getPage(pageNumber).then(setPage, () => {});
  }, [doc, pageNumber]);
  return page;
}
