import { useCallback, useEffect, useMemo, useRef } from 'react';
import { ViewerStatePanel } from '../../../app/tabs/ViewerStatePanel';
import { cn } from '../../../kit/cn';
import { HostModelView3D } from '../../../models/live/HostModelView3D';
import { identityIdCodec } from '../../../models/live/idCodec';
import { PlanCanvas } from '../../../plans/canvas/PlanCanvas';
import type { PlanCanvasHandle } from '../../../plans/canvas/planCanvasTypes';
import type { DrawingContext } from '../../../plans/draw/screen';
import type { PlanPaper, PlanView } from '../../../plans/planTypes';
import { buildPlanScene } from '../../../plans/scene/buildPlanScene';
import { planStyleMaps } from '../../../plans/scene/planStyleMaps';
import { drawEditGhosts } from '../../../plans/tools/previewShapes';
import { OVERLAYS } from '../dialogs/table';
import { useRevit, useRevitEditor } from '../editorContext';
import {
  activeRevitView,
  activeViewOverrides,
  revitPlanForView,
  revitSceneFilter,
  revitViewInfo,
} from '../store/views';

/** The view that is in front: a plan, the model, or a picture. */
export function RevitViewPane() {
  const isReady = useRevit(({ phase }) => phase === 'ready');
  const view = useRevit(activeRevitView);
  const is3d = view?.kind === '3d';
  const line = useRevit(({ progressLines }) => progressLines.at(-1));
  return (
    <div className="relative min-h-0 flex-1 bg-canvas">
      {!isReady && <ViewerStatePanel loading message={line ?? 'Reading the model from Revit…'} />}
      {isReady && (
        <div inert={is3d} className={cn('absolute inset-0', is3d && 'invisible')}>
          <PlanLayer key={view?.id} />
        </div>
      )}
      {is3d && <ModelLayer />}
      {OVERLAYS.map(({ id, Component }) => (
        <Component key={id} />
      ))}
    </div>
  );
}

function PlanLayer() {
  const editor = useRevitEditor();
  const { store, tools, planViews, drawn } = editor;
  const canvas = useRef<PlanCanvasHandle>(null);
  const view = useRevit(activeRevitView);
  const plan = useRevit((state) => revitPlanForView(state));
  const scale = useRevit((state) => revitViewInfo(state, view).scale);
  const overrides = useRevit(activeViewOverrides);
  const { hidden, added, moved } = useRevit(({ optimistic }) => optimistic);
  const selectedIds = useRevit((state) => state.selected);
  const hovered = useRevit((state) => state.hovered);
  const tool = useRevit((state) => state.tool);
  const areaSelect = useRevit((state) => state.areaSelect);
  const story = view?.story ?? plan?.activeStory;
  const scene = useMemo(() => {
    if (!plan || story === undefined) return null;
    const filter = revitSceneFilter(overrides, new Set([...hidden, ...moved.keys()]), tool === 'space');
    return buildPlanScene(plan, story, planStyleMaps(plan), filter, scale);
  }, [plan, story, scale, overrides, hidden, moved, tool]);
  const selected = useMemo(() => new Set(selectedIds), [selectedIds]);
  const overlay = useCallback(
    (ctx: DrawingContext, planView: PlanView, ratio: number, paper: PlanPaper) => {
      if (story !== undefined) drawEditGhosts(ctx, [...added.values()], story, planView, ratio, paper);
      tools.overlay(ctx, planView, ratio, paper);
    },
    [tools, added, story],
  );

  const sceneNow = useRef(scene);
  sceneNow.current = scene;
  const place = view?.id ?? '';
  useEffect(() => {
    const handle = canvas.current;
    if (!handle) return;
    const unbind = editor.bindCanvas(handle);
    const unbindTools = tools.bindCanvas({
      view: () => handle.view(),
      redraw: () => handle.redraw(),
      scene: () => sceneNow.current,
    });
    return () => {
      if (sceneNow.current) planViews.set(place, handle.view());
      unbindTools();
      unbind();
    };
  }, [editor, tools, planViews, place]);

  return (
    <PlanCanvas
      ref={canvas}
      scene={scene}
      firstView={planViews.get(place) ?? null}
      hovered={hovered}
      selected={selected}
      areaSelect={areaSelect}
      pointerMode={tool === null ? 'default' : 'tool'}
      cursor={tool === null ? null : 'crosshair'}
      onToolPointer={tools.handlers}
      overlay={overlay}
      onViewChange={() => drawn.emit()}
      onHover={(id) => store.setState({ hovered: id })}
      onPick={(id, additive) => {
        store.getState().pick(id, additive);
        return undefined;
      }}
      onPickMany={(ids, additive) => store.getState().pickMany(ids, additive)}
    />
  );
}

function ModelLayer() {
  const { src, store, bindModel, drawn } = useRevitEditor();
  const isReady = useRevit(({ phase }) => phase === 'ready');
  const selected = useRevit((state) => state.selected);
  const refresh = useRevit((state) => state.modelRefresh);
  const areaSelect = useRevit((state) => state.areaSelect);
  return (
    <HostModelView3D
      ref={(view) => (view ? bindModel(view) : undefined)}
      src={src}
      app="revit"
      idCodec={identityIdCodec}
      enabled={isReady}
      visible
      selected={selected}
      onPick={(id, additive) => store.getState().pick(id, additive)}
      onHover={(hovered) => store.setState({ hovered })}
      onReadyChange={(modelReady) => store.setState({ modelReady })}
      refreshToken={refresh}
      areaSelect={areaSelect}
      onPickMany={(ids, additive) => store.getState().pickMany(ids, additive)}
      onViewChange={() => drawn.emit()}
    />
  );
}
