import { type RefObject, useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import { onWindowResize } from '../../kit/window/onWindowResize';
import type { KeptView } from '../kit/keptView';
import { CORNER, pagesOf, showPlace } from '../kit/pagePlace';
import type { PdfDocument } from './PdfDocument';
import { PdfPage } from './PdfPage';
import { usePageSizes } from './usePageSizes';
import { usePagesInView } from './usePagesInView';

/** Time in ms without zooming after which pages are drawn again. */
const REDRAW_MS = 140;

export interface PdfPagesProps {
  readonly pdf: PdfDocument;
  readonly scale: number;
  readonly kept: KeptView;
  readonly viewRef: RefObject<HTMLElement | null>;
}

export function PdfPages({ pdf, scale, kept: view, viewRef }: PdfPagesProps) {
  const columnRef = useRef<HTMLDivElement>(null);
  const sizes = usePageSizes(pdf, columnRef);
  const { near, kept } = usePagesInView(viewRef, columnRef, view.place?.page ?? 0);
  // Pages of another size change the size of the column. Restoring the position keeps the visible text in
  // view.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the sizes move the pages.
  useLayoutEffect(() => {
    if (viewRef.current) showPlace(viewRef.current, pagesOf(viewRef.current), view.place, CORNER);
  }, [sizes, viewRef, view]);
  const density = useSettled(scale) * useDeviceScale();
  return (
    <div ref={columnRef} className="dolva-pdf">
      {sizes.map((size, index) => (
        <PdfPage
          // biome-ignore lint/suspicious/noArrayIndexKey: pages are identified by their index
          key={index}
          pdf={pdf}
          pageNumber={index + 1}
          size={size}
          density={density}
          viewRef={viewRef}
          inView={near.has(index)}
          filled={kept.has(index)}
        />
      ))}
    </div>
  );
}

function useSettled(scale: number): number {
  const [settled, setSettled] = useState(scale);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(scale), REDRAW_MS);
    return () => clearTimeout(timer);
  }, [scale]);
  return settled;
}

/** Returns the device pixels per CSS pixel, which can differ between displays. */
function useDeviceScale(): number {
  return useSyncExternalStore(onWindowResize, () => window.devicePixelRatio);
}
