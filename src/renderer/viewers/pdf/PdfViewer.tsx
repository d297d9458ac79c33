import './pdf.css';
import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useSource } from '../../app/files/fileBytes';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import type { ViewerProps } from '../../app/tabs/viewer';
import { ViewerFrame } from '../../kit/controls/toolbar';
import { keptViews } from '../kit/keptView';
import { locatePages } from '../kit/selection/locators';
import { SelectionToChat } from '../kit/selection/SelectionToChat';
import { useSelectAll } from '../kit/selection/useSelectAll';
import { usePagePosition } from '../kit/usePagePosition';
import { usePageZoom } from '../kit/usePageZoom';
import { useTabFocus } from '../kit/useTabFocus';
import { PdfDocument } from './PdfDocument';
import { PdfPages } from './PdfPages';
import { PdfToolbar } from './PdfToolbar';
import { readSelection } from './readSelection';
import { useCopyPages } from './useCopyPages';

const MIN = 0.25;
const MAX = 5;
/** Free space beside the first page in pixels when it fits the width. */
const MARGIN = 32;

export function PdfViewer({ tab }: ViewerProps) {
  const viewRef = useRef<HTMLDivElement>(null);
  const { value: pdf, loading, error } = useSource(tab.src, PdfDocument.openFirstPage, 'Failed to open PDF');
  const restError = useRestOfFile(pdf);
  const [kept] = useState(() => keptViews.of(tab.id));
  const { scale, fit, zoomTo, setFit } = usePageZoom(viewRef, {
    kept,
    min: MIN,
    max: MAX,
    // Fitting a large sheet may need a smaller scale than the user can choose.
    fitted: (width) => (pdf && width > MARGIN ? Math.min(MAX, (width - MARGIN) / pdf.pageSize.width) : 1),
    still: 0,
  });
  const { page, goTo } = usePagePosition(viewRef, kept, pdf !== null);
  const showLinkedPage = useEffectEvent(() => {
    if (tab.data === kept.handledData) return;
    kept.handledData = tab.data;
    if (typeof tab.data?.page === 'number') goTo(tab.data.page);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another click on a link brings new tab data.
  useLayoutEffect(() => {
    if (pdf) showLinkedPage();
  }, [pdf, tab.data]);
  useSelectAll(viewRef);
  useCopyPages(viewRef, pdf);
  useTabFocus(viewRef);
  return (
    <ViewerFrame>
      <PdfToolbar
        page={page}
        pageCount={pdf?.pageCount ?? 0}
        onPage={goTo}
        scale={scale}
        min={MIN}
        max={MAX}
        onScale={zoomTo}
        fit={fit}
        onFit={setFit}
      />
      <section
        ref={viewRef}
        aria-label={tab.title}
        className="focus-inset min-h-0 flex-1 overflow-auto [scrollbar-gutter:stable_both-edges]"
      >
        {pdf && restError === null ? (
          <PdfPages pdf={pdf} scale={scale} kept={kept} viewRef={viewRef} />
        ) : (
          <ViewerStatePanel loading={loading} error={error ?? restError} />
        )}
      </section>
      <SelectionToChat
        containerRef={viewRef}
        sourcePath={tab.src}
        sourceName={tab.title}
        readText={(range) => (pdf ? readSelection(pdf, range) : '')}
        locate={locatePages}
      />
    </ViewerFrame>
  );
}

/** Reads the rest of a file, and returns the error message if that fails. */
function useRestOfFile(pdf: PdfDocument | null): string | null {
  const [failure, setFailure] = useState<{ pdf: PdfDocument; message: string } | null>(null);
  useEffect(() => {
    pdf?.readRest().catch(({ message }: Error) => setFailure({ pdf, message }));
  }, [pdf]);
  return failure?.pdf === pdf ? (failure?.message ?? null) : null;
}
