import { useCallback, useEffect, useMemo, useRef } from 'react';
import { PlanCanvas } from '../../../plans/canvas/PlanCanvas';
import type { PlanCanvasHandle } from '../../../plans/canvas/planCanvasTypes';
import type { DrawingSurface } from '../../../plans/draw/screen';
import { revitBridgePhase } from '../commands/availability';
import { useRevit, useRevitEditor } from '../editorContext';
import type { RevitDocStore, RevitOpenView } from '../editorTypes';
import { optimisticElements } from '../edits/optimisticEdits';
import { activeRevitView, activeViewOverrides, revitViewIdOf, shownRevitElement } from '../store/readers';
import { drawRevitOverlay } from './drawOverlay';
import { EmptyNote } from './EmptyNote';
import { useShownScene } from './useShownScene';

/** A floor or ceiling plan in which the user can select and draw. */
export function RevitPlanView({ view }: { readonly view: RevitOpenView }) {
  const editor = useRevitEditor();
  const { store, tools, alternates, planViews, drawn } = editor;
  const canvas = useRef<PlanCanvasHandle>(null);
  const scene = useShownScene();
  const selectedIds = useRevit((state) => state.selected);
  const hovered = useRevit((state) => state.hovered);
  const tool = useRevit((state) => state.tool);
  const areaSelect = useRevit((state) => state.areaSelect);
  const overrides = useRevit(activeViewOverrides);
  const ahead = useRevit(optimisticElements);
  const lastPlaced = useRevit((state) => state.lastPlaced);
  const selected = useMemo(() => new Set(selectedIds), [selectedIds]);
  // The canvas draws again only for a new function, so this one changes with everything that it draws.
  // biome-ignore lint/correctness/useExhaustiveDependencies: drawing reads them from the store
  const overlay = useCallback(
    (surface: DrawingSurface) => {
      if (scene) drawRevitOverlay(surface, editor, scene.whole);
    },
    [editor, scene, overrides, ahead, lastPlaced],
  );

  const sceneNow = useRef(scene);
  sceneNow.current = scene;
  useEffect(() => {
    const handle = canvas.current;
    if (!handle) return;
    const unbind = editor.bindCanvas(handle);
    const unbindTools = tools.bindCanvas({
      view: () => handle.view(),
      redraw: () => handle.redraw(),
      scene: () => sceneNow.current?.whole ?? null,
    });
    return () => {
      if (sceneNow.current) planViews.set(view.id, handle.chosenView());
      store.getState().hover(null);
      unbindTools();
      unbind();
    };
  }, [editor, store, tools, planViews, view.id]);

  // The Level tool uses a dialog instead of the plan.
  const isDrawing = tool !== null && tool !== 'level';
  return (
    <>
      <PlanCanvas
        ref={canvas}
        scene={scene?.shown ?? null}
        firstView={planViews.get(view.id) ?? null}
        hovered={hovered}
        selected={selected}
        areaSelect={areaSelect}
        pointerMode={isDrawing ? 'tool' : 'default'}
        cursor={isDrawing ? 'crosshair' : null}
        onToolPointer={tools.handlers}
        overlay={overlay}
        onViewChange={() => drawn.emit()}
        pickHit={alternates.pick}
        onHover={store.getState().hover}
        onPick={(id, additive, { ctrl }) => {
          store.getState().pick(id, additive || ctrl);
          return undefined;
        }}
        onPickMany={(ids, additive) => store.getState().pickMany(ids, additive)}
        onElementDoubleClick={(id) => editText(store, id)}
      />
      <EmptyNote scene={scene?.whole ?? null} />
    </>
  );
}

/** Opens a text note for editing. Returns false for other elements, and while notes can't be changed. */
function editText(store: RevitDocStore, id: string): boolean {
  const state = store.getState();
  const { tool, agentBusy, setSelected, setTextEdit } = state;
  const view = activeRevitView(state);
  const { annotation } = shownRevitElement(state, id) ?? {};
  const viewId = revitViewIdOf(state, view);
  if (tool !== null || agentBusy || (revitBridgePhase(state) ?? 0) < 5) return false;
  if (annotation?.kind !== 'text' || !annotation.point || viewId === null) return false;
  if (typeof view?.story !== 'number') return false;
  const { point: at, text: value = '', widthMm = null, sizeMm, align } = annotation;
  setSelected([]);
  setTextEdit({
    mode: 'edit',
    at,
    widthMm,
    value,
    original: value,
    id,
    viewId,
    story: view.story,
    view,
    ...(align && { align }),
    ...(sizeMm !== undefined && { sizeMm }),
  });
  return true;
}
