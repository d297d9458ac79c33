import { ChevronLeft, ChevronRight, MoveHorizontal, ZoomIn, ZoomOut } from 'lucide-react';
import { ToolbarSeparator, ToolbarSpacer, ToolbarTool, ViewerToolbar } from '../../kit/controls/toolbar';

export interface PdfToolbarProps {
  /** Number of the current page, starting at 1. */
  readonly page: number;
  /** Number of pages, or 0 if no document is loaded. */
  readonly pageCount: number;
  readonly onPage: (page: number) => void;
  readonly scale: number;
  readonly min: number;
  readonly max: number;
  readonly onScale: (scale: number) => void;
  readonly fit: boolean;
  readonly onFit: (fit: boolean) => void;
}

const STEP = 1.2;

export function PdfToolbar({
  page,
  pageCount,
  onPage,
  scale,
  min,
  max,
  onScale,
  fit,
  onFit,
}: PdfToolbarProps) {
  const none = pageCount === 0;
  return (
    <ViewerToolbar>
      <ToolbarTool label="Previous page" disabled={none || page <= 1} onClick={() => onPage(page - 1)}>
        <ChevronLeft aria-hidden="true" />
      </ToolbarTool>
      <span className="min-w-14 text-center tabular-nums">{none ? '– / –' : `${page} / ${pageCount}`}</span>
      <ToolbarTool label="Next page" disabled={none || page >= pageCount} onClick={() => onPage(page + 1)}>
        <ChevronRight aria-hidden="true" />
      </ToolbarTool>
      <ToolbarSeparator />
      <ToolbarTool label="Zoom out" disabled={none || scale <= min} onClick={() => onScale(scale / STEP)}>
        <ZoomOut aria-hidden="true" />
      </ToolbarTool>
      <span className="min-w-10 text-center tabular-nums">{Math.round(scale * 100)}%</span>
      <ToolbarTool label="Zoom in" disabled={none || scale >= max} onClick={() => onScale(scale * STEP)}>
        <ZoomIn aria-hidden="true" />
      </ToolbarTool>
      <ToolbarTool label="Fit width" disabled={none} active={fit} onClick={() => onFit(!fit)}>
        <MoveHorizontal aria-hidden="true" />
      </ToolbarTool>
      <ToolbarSpacer />
    </ViewerToolbar>
  );
}
