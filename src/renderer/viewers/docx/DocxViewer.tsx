import './docx.css';
import { MoveHorizontal, ZoomIn, ZoomOut } from 'lucide-react';
import { type MouseEvent, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import type { ViewerProps } from '../../app/tabs/viewer';
import { cn } from '../../kit/cn';
import {
  ToolbarSeparator,
  ToolbarSpacer,
  ToolbarTool,
  ViewerFrame,
  ViewerToolbar,
} from '../../kit/controls/toolbar';
import { CommentMark, MARK_DISTANCE } from '../kit/CommentMark';
import { keptViews } from '../kit/keptView';
import { MissingParts } from '../kit/MissingParts';
import { locatePages } from '../kit/selection/locators';
import { SelectionToChat } from '../kit/selection/SelectionToChat';
import { useSelectAll } from '../kit/selection/useSelectAll';
import { usePagePosition } from '../kit/usePagePosition';
import { usePageZoom } from '../kit/usePageZoom';
import { useTabFocus } from '../kit/useTabFocus';
import { readSelection } from './readSelection';
import { useDocx } from './useDocx';
import { nextZoom, previousZoom } from './zoomSteps';

/** Space in pixels beside a page that fits the width. */
const MARGIN = 32;
const MIN_SCALE = 0.3;

export function DocxViewer({ tab }: ViewerProps) {
  const viewRef = useRef<HTMLDivElement>(null);
  const bodyRef = useRef<HTMLDivElement>(null);
  const { pageWidth, comments, hasChanges, missing, loading, error } = useDocx(tab.src, bodyRef);
  const ready = pageWidth > 0;
  const [kept] = useState(() => keptViews.of(tab.id));
  const { scale, fit, zoomTo, setFit } = usePageZoom(viewRef, {
    kept,
    min: MIN_SCALE,
    max: 4,
    fitted: (width) =>
      ready && width > 0 ? Math.min(1, Math.max(MIN_SCALE, (width - MARGIN) / pageWidth)) : 1,
    still: 0.5,
  });
  usePagePosition(viewRef, kept, ready);
  useSelectAll(viewRef);
  useTabFocus(viewRef, ready);
  return (
    <ViewerFrame>
      <ViewerToolbar>
        <span className="px-1.5">Word document</span>
        <ToolbarSpacer />
        <ToolbarTool label="Zoom out" disabled={!ready} onClick={() => zoomTo(previousZoom(scale))}>
          <ZoomOut aria-hidden="true" />
        </ToolbarTool>
        <span className="min-w-10 text-center tabular-nums">{Math.round(scale * 100)}%</span>
        <ToolbarTool label="Zoom in" disabled={!ready} onClick={() => zoomTo(nextZoom(scale))}>
          <ZoomIn aria-hidden="true" />
        </ToolbarTool>
        <ToolbarSeparator />
        <ToolbarTool label="Fit to width" disabled={!ready} active={fit} onClick={() => setFit(true)}>
          <MoveHorizontal aria-hidden="true" />
        </ToolbarTool>
      </ViewerToolbar>
      <MissingParts parts={missing} className="border-b">
        {hasChanges && 'Tracked changes are shown as accepted. '}
      </MissingParts>
      <div className="relative min-h-0 flex-1">
        <section
          ref={viewRef}
          aria-label={tab.title}
          className={cn(
            'focus-inset relative h-full overflow-auto [scrollbar-gutter:stable_both-edges]',
            // Unlike `visibility`, this isn't inherited, so the browser doesn't restyle the whole document.
            !ready && 'opacity-0',
          )}
          onClickCapture={followLink}
          onAuxClickCapture={followLink}
        >
          <div ref={bodyRef} className="dolva-docx" />
          {comments.map(({ place, author, text, before }, index) =>
            createPortal(
              <CommentMark author={author} text={text} style={{ right: 4 + MARK_DISTANCE * before }} />,
              place,
              index,
            ),
          )}
        </section>
        <div className="absolute inset-0 empty:hidden">
          <ViewerStatePanel loading={loading} error={error} />
        </div>
      </div>
      <SelectionToChat
        containerRef={viewRef}
        sourcePath={tab.src}
        sourceName={tab.title}
        readText={readSelection}
        locate={locatePages}
      />
    </ViewerFrame>
  );
}

/** Opens web and mail links outside of the app. No link may replace this page. */
function followLink(event: MouseEvent) {
  const link = event.target instanceof Element ? event.target.closest('a') : null;
  if (!link) return;
  event.preventDefault();
  const target = link.getAttribute('href')?.trim() ?? '';
  if (event.button === 0 && /^(https?|mailto):/i.test(target)) void dolva.app.openExternal(target);
}
