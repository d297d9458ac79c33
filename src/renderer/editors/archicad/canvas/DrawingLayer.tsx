import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { PlanCanvas } from '../../../plans/canvas/PlanCanvas';
import type { PlanCanvasHandle } from '../../../plans/canvas/planCanvasTypes';
import type { DrawingSurface } from '../../../plans/draw/screen';
import type { PlanPointer } from '../../../plans/planTypes';
import { useArchicadSelector } from '../editorContext';
import { areaSelectionMode } from '../picking/areaSelection';
import { pickElementAt, quickPickAt } from '../picking/pickElementAt';
import type { ArchicadTabEditor } from '../root/editors';
import { activeView } from '../store/readers';
import { useArchicadUiPrefs } from '../uiPrefs';
import { CanvasMenu } from './CanvasMenu';
import { canvasActions } from './canvasActions';
import { EmptyNote } from './DrawingNotes';
import { drawOverlay } from './drawOverlay';
import { InPlaceTextEditor } from './InPlaceTextEditor';
import { selectionHandles, shownElements } from './selectionHandles';
import { useShownScene } from './useShownScene';
import { ViewAnnotations } from './ViewAnnotations';

export const ZOOM_SENSITIVITY = 4.143_75;

/** Interactive drawing of a floor plan or another view. */
export function DrawingLayer({ editor }: { readonly editor: ArchicadTabEditor }) {
  const place = useArchicadSelector((state) => {
    const view = activeView(state);
    return view?.kind === 'database' ? view.id : 'plan';
  });
  return <Drawing key={place} editor={editor} place={place} />;
}

/** `place` is the same for drawings that share a position and zoom, such as the stories of a house. */
function Drawing({ editor, place }: { readonly editor: ArchicadTabEditor; readonly place: string }) {
  const { store, tools, areas } = editor;
  const canvas = useRef<PlanCanvasHandle>(null);
  const pointer = useRef<PlanPointer>(null);
  const [menuAt, setMenuAt] = useState<PlanPointer | null>(null);
  const scene = useShownScene();
  const hovered = useArchicadSelector((state) => state.hovered);
  const selectedIds = useArchicadSelector((state) => state.selected);
  const selected = useMemo(() => new Set(selectedIds), [selectedIds]);
  const elements = useArchicadSelector(shownElements);
  const pickedHole = useArchicadSelector((state) => state.pickedHole);
  const windowScale = useArchicadSelector((state) => state.windowScale);
  const isTooling = useArchicadSelector(({ modifyTool, drawTool }) => (modifyTool ?? drawTool) !== null);
  const isMarquee = useArchicadSelector(({ tool }) => tool === 'marquee');
  const isArea = useArchicadSelector(({ areaDraft }) => areaDraft !== null);
  const quickHeld = useArchicadSelector((state) => state.quickHeld);
  const quickSelection = useArchicadUiPrefs((prefs) => prefs.quickSelection);
  const moved = useArchicadSelector((state) => state.moved);
  const guides = useArchicadSelector((state) => state.guides);
  const showRefLines = useArchicadSelector((state) => state.showRefLines);

  // biome-ignore lint/correctness/useExhaustiveDependencies: these values are read from the store.
  const handles = useMemo(
    () => selectionHandles(store.getState(), scene.whole),
    [store, scene.whole, scene.waiting, selectedIds, elements, pickedHole, windowScale],
  );
  // The function changes with everything that it draws, because that makes the canvas redraw.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the store is read while drawing.
  const overlay = useCallback(
    (surface: DrawingSurface) =>
      drawOverlay(surface, editor, { ...scene, handles, pointer: pointer.current }),
    [editor, scene, handles, hovered, moved, guides, showRefLines],
  );

  const sceneNow = useRef(scene);
  sceneNow.current = scene;
  const actions = useMemo(() => canvasActions(editor, () => sceneNow.current.whole), [editor]);
  useEffect(() => {
    const handle = canvas.current;
    if (!handle) return;
    const unbind = editor.bindCanvas(handle);
    const binding = {
      view: () => handle.view(),
      redraw: () => handle.redraw(),
      scene: () => sceneNow.current.shown,
    };
    const unbindTools = tools.bindCanvas(binding);
    return () => {
      if (sceneNow.current.whole) editor.planViews.set(place, handle.chosenView());
      unbindTools();
      unbind();
    };
  }, [editor, tools, place]);

  // Holding Space inverts the setting.
  const pick = quickSelection !== quickHeld ? quickPickAt : pickElementAt;
  return (
    <>
      <PlanCanvas
        ref={canvas}
        scene={scene.shown}
        firstView={editor.planViews.get(place) ?? null}
        hovered={hovered}
        selected={selected}
        highlight="lines"
        boxes
        scrolls
        grid={false}
        zoomSensitivity={ZOOM_SENSITIVITY}
        areaSelect={isMarquee}
        pointerMode={isTooling || isArea ? 'tool' : 'default'}
        cursor={isTooling || isArea ? 'crosshair' : null}
        onToolPointer={isArea ? areas.handlers : tools.handlers}
        overlay={overlay}
        onViewChange={() => editor.drawn.emit()}
        pickHit={(shown, point, scale) => pick(shown, point, scale, (id) => elements.get(id))}
        areaTake={areas.take}
        areaLine={areaSelectionMode}
        onHover={store.getState().hover}
        onHoverMove={(at) => {
          pointer.current = at;
          if (hovered) canvas.current?.redraw();
        }}
        {...actions}
        onPickMany={(ids, additive) => store.getState().pickMany(ids, additive)}
        onContextClick={(at) => {
          const { selected: before, setSelected } = store.getState();
          if (at.hit && !before.includes(at.hit)) setSelected([at.hit]);
          // Hides the hover text, which would be below the menu.
          store.getState().hover(null);
          setMenuAt(at);
        }}
        onBoxPending={store.getState().setBoxPending}
      />
      <EmptyNote scene={scene.whole} />
      <ViewAnnotations view="2d" />
      <InPlaceTextEditor />
      {menuAt && <CanvasMenu at={menuAt.screen} onClose={() => setMenuAt(null)} />}
    </>
  );
}
