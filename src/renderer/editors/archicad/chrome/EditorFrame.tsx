import './chrome.css';
import { type ReactNode, type RefObject, useRef } from 'react';
import { ViewerFrame } from '../../../kit/controls/toolbar';
import { PanelBoundary } from '../../kit/PanelBoundary';
import { PaletteSplitter, usePaletteDrag, useWidth } from '../../kit/palettes';
import type { EditorPalette } from '../editorTypes';
import { fitPaletteWidths } from '../palettes/paletteSizes';
import { PALETTES } from '../palettes/table';
import { ArchicadUiPrefs, isPaletteShown, useArchicadUiPrefs } from '../uiPrefs';
import { MenuBar } from './MenuBar';
import { StandardToolbar } from './StandardToolbar';
import { ViewTabBar } from './ViewTabBar';

export interface EditorFrameProps {
  readonly ref?: RefObject<HTMLDivElement | null>;
  readonly drawing: ReactNode;
  readonly statusLine: ReactNode;
}

/** The drawing with its bars and palettes. */
export function EditorFrame({ ref, drawing, statusLine }: EditorFrameProps) {
  const palettes = useArchicadUiPrefs((prefs) => prefs.palettes);
  const toolboxW = useArchicadUiPrefs((prefs) => prefs.toolboxW);
  const navigatorW = useArchicadUiPrefs((prefs) => prefs.navigatorW);
  const [row, rowWidth] = useWidth();
  const at = (dock: EditorPalette['dock']) =>
    PALETTES.filter((palette) => palette.dock === dock && isPaletteShown(palettes, palette.id));
  const left = at('left');
  const right = at('right');
  const widths = fitPaletteWidths(rowWidth, left.length && toolboxW, right.length && navigatorW);
  const { isNavigatorFolded } = widths;

  return (
    <ViewerFrame ref={ref} className="ac-chrome @container/editor bg-(--ac-bar) text-sm">
      <PanelBoundary panel="Menus">
        <MenuBar />
      </PanelBoundary>
      <PanelBoundary panel="Standard Toolbar">
        <StandardToolbar />
      </PanelBoundary>
      <Palettes palettes={at('top')} />
      <div ref={row} className="flex min-h-0 flex-1">
        {left.length > 0 && (
          <>
            <div className="flex shrink-0 flex-col overflow-hidden" style={{ width: widths.toolbox }}>
              <Palettes palettes={left} />
            </div>
            <Splitter palette="Toolbox" width={widths.toolbox} direction={1} />
          </>
        )}
        <div className="flex min-w-0 flex-1 flex-col">
          <ViewTabBar />
          {drawing}
          <Palettes palettes={at('bottom')} />
        </div>
        {isNavigatorFolded && (
          <div className="flex shrink-0 flex-col" style={{ width: widths.navigator }}>
            {right.map(({ id, Component, Folded = Component }) => (
              <Folded key={id} />
            ))}
          </div>
        )}
        {right.length > 0 && !isNavigatorFolded && (
          <>
            <Splitter palette="Navigator" width={widths.navigator} direction={-1} />
            <div className="flex shrink-0 flex-col overflow-hidden" style={{ width: widths.navigator }}>
              <Palettes palettes={right} />
            </div>
          </>
        )}
      </div>
      {statusLine}
    </ViewerFrame>
  );
}

function Palettes({ palettes }: { readonly palettes: readonly EditorPalette[] }) {
  return palettes.map(({ id, title, Component }) => (
    <PanelBoundary key={id} panel={title}>
      <Component />
    </PanelBoundary>
  ));
}

interface SplitterProps {
  readonly palette: 'Toolbox' | 'Navigator';
  readonly width: number;
  /** 1 if the palette grows to the right, -1 if it grows to the left. */
  readonly direction: 1 | -1;
}

function Splitter({ palette, width, direction }: SplitterProps) {
  const { setToolboxW, setNavigatorW, persist } = ArchicadUiPrefs.getState();
  const resize = palette === 'Toolbox' ? setToolboxW : setNavigatorW;
  const start = useRef(width);
  const onPointerDown = usePaletteDrag((dx) => resize(start.current + direction * dx), persist);
  return (
    <PaletteSplitter
      label={`Resize the ${palette}`}
      size={width}
      className="bg-(--ac-edge) hover:bg-(--ac-accent)"
      onPointerDown={(event) => {
        start.current = width;
        onPointerDown(event);
      }}
      onStep={(dx) => {
        resize(width + direction * dx);
        persist();
      }}
    />
  );
}
