import { useCallback, useEffect, useMemo, useRef } from 'react';
import { PlanCanvas } from '../../../plans/canvas/PlanCanvas';
import type { PlanCanvasHandle } from '../../../plans/canvas/planCanvasTypes';
import type { DrawingContext } from '../../../plans/draw/screen';
import { hitTestPlan } from '../../../plans/picking';
import type { PlanPaper, PlanPointer, PlanView } from '../../../plans/planTypes';
import { useArchicadSelector } from '../editorContext';
import { dragTool } from '../tools/drag';
import { drawOverlay } from './drawOverlay';
import type { TabEditor } from './editors';
import { useShownScene } from './useShownScene';

const ZOOM_SENSITIVITY = 4.143_75;

/** The drawing of a floor plan or another view, to select from and to work on. */
export function PlanLayer({ editor }: { readonly editor: TabEditor }) {
  const { store, tools } = editor;
  const canvas = useRef<PlanCanvasHandle>(null);
  const scene = useShownScene();
  const { shown } = scene;
  const hovered = useArchicadSelector((state) => state.hovered);
  const selectedIds = useArchicadSelector((state) => state.selected);
  const selected = useMemo(() => new Set(selectedIds), [selectedIds]);
  const isTooling = useArchicadSelector(({ modifyTool, drawTool }) => (modifyTool ?? drawTool) !== null);
  const isMarquee = useArchicadSelector(({ tool }) => tool === 'marquee');
  const moved = useArchicadSelector((state) => state.moved);
  const ghosts = useArchicadSelector((state) => state.added);

  // A new function with each change of what it draws: that is what makes the canvas draw again.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it reads the store when it draws.
  const overlay = useCallback(
    (ctx: DrawingContext, view: PlanView, ratio: number, paper: PlanPaper) =>
      drawOverlay(editor, scene, ctx, view, ratio, paper),
    [editor, scene, hovered, moved, ghosts],
  );

  const shownNow = useRef(shown);
  shownNow.current = shown;
  useEffect(() => {
    const handle = canvas.current;
    if (!handle) return;
    const unbind = editor.bindCanvas(handle);
    const binding = {
      view: () => handle.view(),
      redraw: () => handle.redraw(),
      scene: () => shownNow.current,
    };
    const unbindTools = tools.bindCanvas(binding);
    return () => {
      editor.planView = handle.view();
      unbindTools();
      unbind();
    };
  }, [editor, tools]);

  const state = () => store.getState();
  const pick = (id: string | null, additive: boolean) => {
    const { selected: before, pick: select } = state();
    if (id === null && !additive && before.length === 0) return 'box' as const;
    // A plain click on one of several keeps them together, so that they can be dragged.
    if (id === null || additive || !before.includes(id)) select(id, additive);
    return undefined;
  };
  const startDrag = (pointer: PlanPointer) => {
    const id = shownNow.current && hitTestPlan(shownNow.current, pointer.plan);
    if (!id || !state().selected.includes(id)) return false;
    tools.start(dragTool(pointer));
    return state().modifyTool !== null;
  };

  return (
    <PlanCanvas
      ref={canvas}
      scene={shown}
      firstView={editor.planView}
      hovered={hovered}
      selected={selected}
      selection="archicad"
      grid={false}
      zoomSensitivity={ZOOM_SENSITIVITY}
      areaSelect={isMarquee}
      pointerMode={isTooling ? 'tool' : 'default'}
      cursor={isTooling ? 'crosshair' : null}
      onToolPointer={tools.handlers}
      overlay={overlay}
      onHover={(id) => store.setState({ hovered: id })}
      onPick={pick}
      onPickMany={(ids, additive) => state().pickMany(ids, additive)}
      onDragStart={startDrag}
      onBoxPending={(boxPending) => store.setState({ boxPending })}
    />
  );
}
