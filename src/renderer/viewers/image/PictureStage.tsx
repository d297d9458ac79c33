import { Maximize, ZoomIn, ZoomOut } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import { TabState } from '../../app/tabs/TabState';
import { pathExtension } from '../../app/tabs/tabKinds';
import { cn } from '../../kit/cn';
import {
  ToolbarSeparator,
  ToolbarSpacer,
  ToolbarTool,
  ViewerFrame,
  ViewerToolbar,
} from '../../kit/controls/toolbar';
import { type PanZoomTransform, usePanZoom } from '../../kit/usePanZoom';
import { useTabFocus } from '../kit/useTabFocus';

const ZOOM_STEP = 1.25;
/** Maximum scale at which a vector drawing fits the view. */
const VECTOR_FIT_MAX = 8;
const ARROW_PX = 60;
const ARROWS: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [ARROW_PX, 0],
  ArrowRight: [-ARROW_PX, 0],
  ArrowUp: [0, ARROW_PX],
  ArrowDown: [0, -ARROW_PX],
};

interface PictureSize {
  readonly w: number;
  readonly h: number;
}

/** Last view of each picture. It is only valid for a picture of the same size. */
const lastViews = new TabState((): { size: PictureSize | null; transform: PanZoomTransform | null } => ({
  size: null,
  transform: null,
}));

export interface PictureStageProps {
  readonly url: string;
  readonly tab: DocumentTab;
  /** Whether a smaller version of the image is shown. */
  readonly isReduced: boolean;
  /** Called when the browser can't draw the image. */
  readonly onBroken: () => void;
}

/** Shows an image that the user can zoom and move. At first it fits the view. */
export function PictureStage({ url, tab, isReduced, onBroken }: PictureStageProps) {
  const stage = useRef<HTMLDivElement>(null);
  const [size, setSize] = useState<PictureSize | null>(null);
  const { transform, setTransform, zoomAt, fitToView, isFitted, reset, dragging, handlers } =
    // Vector drawings stay sharp, and many don't say how large they are.
    usePanZoom(stage, pathExtension(tab.src ?? '') === 'svg' ? { fitMax: VECTOR_FIT_MAX } : {});
  const { scale, x, y } = transform;
  const kept = lastViews.of(tab.id);
  useTabFocus(stage);
  useEffect(() => {
    if (size) Object.assign(kept, { size, transform: isFitted ? null : transform });
  }, [kept, size, transform, isFitted]);

  const move = (event: KeyboardEvent) => {
    const arrow = ARROWS[event.key];
    if (!arrow) return;
    event.preventDefault();
    setTransform((now) => ({ ...now, x: now.x + arrow[0], y: now.y + arrow[1] }));
  };
  return (
    <ViewerFrame>
      <ViewerToolbar>
        <span className="truncate px-1.5 tabular-nums">
          {size
            ? `${isReduced ? 'Reduced to ' : ''}${size.w.toLocaleString()} × ${size.h.toLocaleString()} px`
            : tab.title}
        </span>
        <ToolbarSpacer />
        <ToolbarTool label="Zoom out" onClick={() => zoomAt(1 / ZOOM_STEP)}>
          <ZoomOut aria-hidden="true" />
        </ToolbarTool>
        <span className="w-11 text-center tabular-nums">{size && `${Math.round(scale * 100)}%`}</span>
        <ToolbarTool label="Zoom in" onClick={() => zoomAt(ZOOM_STEP)}>
          <ZoomIn aria-hidden="true" />
        </ToolbarTool>
        <ToolbarSeparator />
        <ToolbarTool label="Fit to view" onClick={() => fitToView(size)}>
          <Maximize aria-hidden="true" />
        </ToolbarTool>
        <ToolbarTool label="Actual size" onClick={reset}>
          <span aria-hidden="true" className="font-medium text-xs">
            1:1
          </span>
        </ToolbarTool>
      </ViewerToolbar>
      <div
        ref={stage}
        role="application"
        aria-label="Picture"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys move the image.
        tabIndex={0}
        className={cn(
          'focus-inset relative min-h-0 flex-1 touch-none overflow-hidden',
          dragging ? 'cursor-grabbing' : 'cursor-grab',
        )}
        onKeyDown={move}
        {...handlers}
      >
        <img
          src={url}
          alt={tab.title}
          draggable={false}
          // Many drawings are black on a transparent background, and would be invisible on a dark one.
          className={cn('absolute top-1/2 left-1/2 max-w-none bg-white', !size && 'invisible')}
          style={
            size
              ? {
                  width: size.w * scale,
                  height: size.h * scale,
                  translate: `calc(${x}px - 50%) calc(${y}px - 50%)`,
                }
              : undefined
          }
          onLoad={({ currentTarget: { naturalWidth: w, naturalHeight: h } }) => {
            setSize({ w, h });
            if (kept.transform && kept.size?.w === w && kept.size.h === h) setTransform(kept.transform);
            else fitToView({ w, h });
          }}
          onError={onBroken}
        />
      </div>
    </ViewerFrame>
  );
}
