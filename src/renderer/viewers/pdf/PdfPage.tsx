import { type CSSProperties, memo, type RefObject, useMemo, useRef } from 'react';
import { PageComments } from './PageComments';
import { PageDrawing } from './PageDrawing';
import { PageTextLayer } from './PageTextLayer';
import type { PdfDocument } from './PdfDocument';
import { useRegionInView } from './useRegionInView';
import type { PageSize } from './worker/calls';

/** Maximum number of pixels for a whole page. At higher zoom, only the visible region is drawn sharply. */
const MAX_PIXELS = 2 ** 23;

export interface PdfPageProps {
  readonly pdf: PdfDocument;
  readonly pageNumber: number;
  readonly size: PageSize;
  /** Device pixels per point. Updated when zooming has stopped. */
  readonly density: number;
  readonly viewRef: RefObject<HTMLElement | null>;
  readonly inView: boolean;
  /** Whether the page has a drawing and text. Otherwise, it is a white sheet. */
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

function Content({ size, density, viewRef, inView, ...of }: Omit<PdfPageProps, 'filled'>) {
  const sheet = useRef<HTMLDivElement>(null);
  const { width, height } = size;
  const whole = useMemo(() => ({ x: 0, y: 0, width, height }), [width, height]);
  const mostDense = Math.sqrt(MAX_PIXELS / (width * height));
  // The library draws each line at least one pixel wide, so a fine hatch would look like a solid area. At twice
  // the density, the browser blends its lines with the paper.
  const wholeDensity = 2 * density <= mostDense ? 2 * density : Math.min(density, mostDense);
  const detail = useRegionInView(sheet, viewRef, { size, density, wanted: inView && density > mostDense });
  return (
    <div ref={sheet} className="absolute inset-0">
      <PageDrawing {...of} region={whole} density={wholeDensity} active={inView} />
      {detail && <PageDrawing {...of} region={detail} density={density} active={inView} />}
      <PageTextLayer {...of} active={inView} />
      <PageComments {...of} active={inView} />
    </div>
  );
}
