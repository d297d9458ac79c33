import { PanelLeft } from 'lucide-react';
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { isHttpUrl } from '../../../app/tabs/tabKinds';
import { ToolbarTool, ViewerFrame } from '../../../kit/controls/toolbar';
import { stalePlanNote } from '../../kit/followPlan';
import { HostAway } from '../../kit/HostAway';
import { PanelBoundary } from '../../kit/PanelBoundary';
import { PaletteSplitter, usePaletteDrag, useWidth } from '../../kit/palettes';
import { useRevit, useRevitEditor } from '../editorContext';
import { PALETTES } from '../palettes/table';
import { DOCK_W, isDockShown, RevitLayoutStore, useRevitLayout } from '../uiPrefs';
import { RevitRibbonBar } from './RevitRibbonBar';
import { RevitStatusBar } from './RevitStatusBar';
import { RevitViewTabs } from './RevitViewTabs';

/** Minimum width in pixels for working on a plan. If less is left, the dock shrinks. */
const DRAWING_W = 480;
/** Width in pixels below which the ribbon tabs need a row of their own. */
const RIBBON_ROW_W = 1280;

export interface RevitDockLayoutProps {
  /** Commands for the tab, shown at the end of the ribbon. */
  readonly strip: ReactNode;
  /** The settings of the running tool. */
  readonly options: ReactNode;
  readonly drawing: ReactNode;
}

/** Arranges the drawing, the ribbon, the dock and the status bar. */
export function RevitDockLayout({ strip, options, drawing }: RevitDockLayoutProps) {
  const [row, rowWidth] = useWidth();
  const wished = useRevitLayout((layout) => layout.dockW);
  const isShown = useRevitLayout(isDockShown);
  const room = rowWidth - DRAWING_W;
  const isNarrow = rowWidth > 0 && room < DOCK_W.min;
  const isRibbonFull = rowWidth < RIBBON_ROW_W;
  useEffect(() => {
    void RevitLayoutStore.getState().hydrate();
  }, []);
  useLayoutEffect(() => RevitLayoutStore.getState().setNarrow(isNarrow), [isNarrow]);

  return (
    <ViewerFrame className="@container/editor">
      <RevitRibbonBar isNarrow={isRibbonFull} strip={isRibbonFull ? null : strip} />
      {options}
      <div ref={row} className="flex min-h-0 flex-1">
        {isShown && !isNarrow && rowWidth > 0 && <Dock width={Math.min(wished, room)} />}
        <div className="flex min-w-0 flex-1 flex-col">
          <div className="flex shrink-0 border-line border-b bg-surface">
            {(isNarrow || !isShown) && (
              <ToolbarTool
                label={`${isShown ? 'Hide' : 'Show'} Properties and Project Browser`}
                active={isShown}
                className="rounded-none border-line border-r"
                onClick={() => RevitLayoutStore.getState().toggleDock()}
              >
                <PanelLeft aria-hidden="true" />
              </ToolbarTool>
            )}
            <RevitViewTabs />
            {isRibbonFull && strip}
          </div>
          <ModelAway />
          <div className="relative flex min-h-0 flex-1 flex-col">
            {drawing}
            {/* The dock covers the drawing here: beside it, the drawing would be too small. */}
            {isShown && isNarrow && (
              <div className="absolute inset-y-0 left-0 z-20 flex max-w-full shadow-md">
                <Dock width={Math.min(wished, rowWidth)} />
              </div>
            )}
          </div>
        </div>
      </div>
      <RevitStatusBar />
    </ViewerFrame>
  );
}

function ModelAway() {
  const { src, refresh } = useRevitEditor();
  const live = useRevit((state) => state.live);
  const staleNote = useRevit(stalePlanNote);
  const isReady = useRevit(({ phase }) => phase === 'ready');
  if (!isReady || isHttpUrl(src)) return null;
  return <HostAway {...{ src, live, staleNote }} app="revit" onRefresh={() => void refresh()} />;
}

/** The Properties palette above the Project Browser. */
function Dock({ width }: { readonly width: number }) {
  const [properties, ...below] = PALETTES;
  const split = useRevitLayout((layout) => layout.propertiesSplit);
  const { setDockW, setPropertiesSplit, persist } = RevitLayoutStore.getState();
  const dock = useRef<HTMLElement>(null);
  const start = useRef(width);
  const onWidthDown = usePaletteDrag((dx) => setDockW(start.current + dx), persist);
  const splitAt = (y: number) => {
    const { top, height } = dock.current?.getBoundingClientRect() ?? { top: 0, height: 0 };
    if (height > 0) setPropertiesSplit((y - top) / height);
  };
  const onSplitDown = usePaletteDrag((_dx, _dy, { clientY }) => splitAt(clientY), persist);
  const line = 'bg-line-strong hover:bg-accent';
  return (
    <>
      <aside
        ref={dock}
        aria-label="Properties and Project Browser"
        className="flex shrink-0 flex-col overflow-hidden bg-surface"
        style={{ width }}
      >
        {properties && (
          <div
            className="flex min-h-[72px] shrink-0 flex-col overflow-hidden"
            style={{ height: `${split * 100}%` }}
          >
            <PanelBoundary panel={properties.title}>
              <properties.Component />
            </PanelBoundary>
          </div>
        )}
        <PaletteSplitter
          label="Resize the Properties palette"
          orientation="horizontal"
          size={Math.round(split * 100)}
          className={line}
          onPointerDown={onSplitDown}
          onStep={(by) => {
            const { top = 0, height = 0 } = dock.current?.getBoundingClientRect() ?? {};
            splitAt(top + split * height + by);
            persist();
          }}
        />
        <div className="flex min-h-0 flex-1 flex-col overflow-hidden">
          {below.map(({ id, title, Component }) => (
            <PanelBoundary key={id} panel={title}>
              <Component />
            </PanelBoundary>
          ))}
        </div>
      </aside>
      <PaletteSplitter
        label="Resize the left dock"
        size={width}
        className={line}
        onPointerDown={(event) => {
          start.current = width;
          onWidthDown(event);
        }}
        onStep={(by) => {
          setDockW(width + by);
          persist();
        }}
      />
    </>
  );
}
