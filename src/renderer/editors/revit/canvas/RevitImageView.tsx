import { ExternalLink, Maximize, RefreshCw, ZoomIn, ZoomOut } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { toast } from 'sonner';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { isHttpUrl } from '../../../app/tabs/tabKinds';
import { ViewerStatePanel } from '../../../app/tabs/ViewerStatePanel';
import { cn } from '../../../kit/cn';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { ToolbarSpacer, ToolbarTool, ViewerFrame, ViewerToolbar } from '../../../kit/controls/toolbar';
import { BusyRing } from '../../../kit/loading/BusyRing';
import { ErrorState } from '../../../kit/loading/states';
import { usePanZoom } from '../../../kit/usePanZoom';
import { DrawingNote } from '../../kit/DrawingNote';
import { useRevitEditor } from '../editorContext';
import type { RevitOpenView } from '../editorTypes';
import { type RevitCapture, useRevitCapture } from './useRevitCapture';

const ZOOM_STEP = 1.25;

interface Size {
  readonly w: number;
  readonly h: number;
}

export interface RevitImageViewProps {
  readonly view: RevitOpenView;
  readonly visible: boolean;
}

/** Image of a view that only Revit can draw, such as a section or a sheet. */
export function RevitImageView({ view, visible }: RevitImageViewProps) {
  const { title, viewId, viewType } = view;
  const shot = useRevitCapture(viewId, visible);
  const { picture, capturing, error } = shot;
  const stage = useRef<HTMLDivElement>(null);
  const [size, setSize] = useState<Size | null>(null);
  const { transform, zoomAt, fitToView, dragging, handlers } = usePanZoom(stage, { fitPadding: 16 });
  const { scale, x, y } = transform;
  const { bindPicture } = useRevitEditor();
  const fitPicture = useEffectEvent(() => fitToView(size));
  useEffect(() => {
    if (!visible || !picture) return;
    return bindPicture({ fit: () => fitPicture(), capturePng: async () => picture.png });
  }, [visible, picture, bindPicture]);
  const kind = viewType === 'DrawingSheet' ? 'Sheet' : (viewType ?? 'View');

  return (
    <ViewerFrame className="bg-surface">
      <ViewerToolbar>
        <span className="min-w-0 truncate px-1.5 text-ink">
          {kind}: {title}
        </span>
        {size && (
          <span className="@max-[760px]/pane:hidden shrink-0 text-ink-3 tabular-nums">
            {size.w} × {size.h}
          </span>
        )}
        {picture && <CapturedAt at={picture.at} />}
        <ToolbarSpacer />
        <StaleNote {...shot} />
        <ToolbarTool label="Zoom out" disabled={!picture} onClick={() => zoomAt(1 / ZOOM_STEP)}>
          <ZoomOut aria-hidden="true" />
        </ToolbarTool>
        <span className="@max-[560px]/pane:hidden w-10 shrink-0 text-center tabular-nums">
          {Math.round(scale * 100)}%
        </span>
        <ToolbarTool label="Zoom in" disabled={!picture} onClick={() => zoomAt(ZOOM_STEP)}>
          <ZoomIn aria-hidden="true" />
        </ToolbarTool>
        <ToolbarTool label="Fit to view" disabled={!size} onClick={() => fitToView(size)}>
          <Maximize aria-hidden="true" />
        </ToolbarTool>
        <ToolbarTool label="Capture the view again from Revit" disabled={capturing} onClick={shot.capture}>
          <RefreshCw aria-hidden="true" className={cn(capturing && 'animate-spin')} />
        </ToolbarTool>
        <OpenInRevit title={title} viewId={viewId} />
      </ViewerToolbar>
      <div className="relative min-h-0 flex-1">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the toolbar has the same commands for the keyboard. */}
        <div
          ref={stage}
          className={cn(
            'absolute inset-0 touch-none select-none overflow-hidden bg-canvas',
            picture && (dragging ? 'cursor-grabbing' : 'cursor-grab'),
          )}
          onDoubleClick={() => fitToView(size)}
          {...(picture && handlers)}
        >
          {picture && (
            <img
              src={picture.url}
              alt={title}
              draggable={false}
              className={cn('absolute top-1/2 left-1/2 max-w-none bg-white', capturing && 'opacity-60')}
              style={{ translate: `calc(${x}px - 50%) calc(${y}px - 50%)`, scale: String(scale) }}
              onLoad={({ currentTarget: { naturalWidth: w, naturalHeight: h } }) => {
                // Later images keep the position and zoom that the user has chosen.
                if (!size) fitToView({ w, h });
                setSize({ w, h });
              }}
            />
          )}
          {picture && capturing && (
            <DrawingNote className="absolute top-2.5 left-2.5 text-xs">
              <BusyRing className="size-3" /> Capturing again…
            </DrawingNote>
          )}
          {!picture && !error && <ViewerStatePanel loading message={`Capturing ${title} in Revit…`} />}
        </div>
        {error && (
          // Placed outside the image, which captures every pointer that is pressed in it.
          <div className={cn('absolute inset-0', picture && 'bg-canvas/80')}>
            <ErrorState
              title={error}
              action={
                <GlassButton size="xs" onClick={shot.capture}>
                  Try again
                </GlassButton>
              }
            />
          </div>
        )}
      </div>
    </ViewerFrame>
  );
}

function CapturedAt({ at }: { readonly at: number }) {
  const clock = new Date(at).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });
  return <span className="@max-[760px]/pane:hidden shrink-0 text-ink-3">captured {clock}</span>;
}

function StaleNote({ isStale, capturing, capture }: RevitCapture) {
  if (!isStale || capturing) return null;
  return (
    <button
      type="button"
      className="h-6 shrink-0 rounded-full bg-warning-soft px-2.5 text-warning text-xs"
      onClick={capture}
    >
      Model changed · Refresh
    </button>
  );
}

/** Activates the view in Revit's own window. */
function OpenInRevit({ title, viewId }: Pick<RevitOpenView, 'title' | 'viewId'>) {
  const { src } = useRevitEditor();
  const [isOpening, setOpening] = useState(false);

  async function open(): Promise<void> {
    if (isHttpUrl(src)) {
      toast.message('Opening a view in Revit needs the desktop app');
      return;
    }
    setOpening(true);
    try {
      const body = { view: viewId, activate_document: true };
      const answer = await dolva.revit.ui(src, { route: 'activate_view', body });
      if (answer.ok) toast.success(`${title} is now active in Revit`);
      else if (answer.code === 'document_not_active') toast.error(answer.message);
      else toast.error(`Revit could not activate the view: ${answer.message}`);
    } catch (error) {
      toast.error(`Revit could not activate the view: ${coreErrorMessage(error)}`);
    } finally {
      setOpening(false);
    }
  }

  return (
    <ToolbarTool
      label="Make this view active in Revit"
      disabled={isOpening || viewId === undefined}
      className="w-auto px-2"
      onClick={() => void open()}
    >
      {isOpening ? <BusyRing /> : <ExternalLink aria-hidden="true" />}
      <span className="@max-[640px]/pane:hidden ml-1.5">Open in Revit</span>
    </ToolbarTool>
  );
}
