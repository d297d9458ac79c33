import { drawHoveredElement, drawTransformedElements } from '../../../plans/draw/highlights';
import { drawEndpointHandles } from '../../../plans/draw/overlays';
import { planToScreen, setStroke, toScreenPixels } from '../../../plans/draw/screen';
import type { PlanPointer } from '../../../plans/planTypes';
import { drawEditGhosts } from '../../../plans/tools/previewShapes';
import type { ArchicadEditor, ArchicadEditorState } from '../editorTypes';
import { movedElements } from '../edits/optimisticEdits';
import { hitSnapPoints } from '../geometry/hits';
import { activeDatabaseId, activeView, isPlanOrWorksheetView } from '../store/readers';
import { shownStory } from '../tools/toolSession';
import { REACH_PX } from './canvasActions';
import { drawGuides } from './drawGuides';
import { type OverlayCanvas, overlayPicturesOf } from './overlayPictures';
import { type SelectionHandles, shownElements } from './selectionHandles';
import type { ShownScene } from './useShownScene';

export interface OverlayScene extends ShownScene {
  readonly handles: SelectionHandles;
  /** Last position of the pointer. */
  readonly pointer: PlanPointer | null;
}

/**
 * Draws the layer above the plan: the handles of the selection, the element under the pointer, and previews
 * of edits.
 */
export function drawOverlay(
  { store, tools, areas }: ArchicadEditor,
  scene: OverlayScene,
  canvas: OverlayCanvas,
): void {
  const { ctx, view, ratio, paper } = canvas;
  const { whole, moving, waiting, handles } = scene;
  const state = store.getState();
  const { selected, moved, added, modifyTool } = state;
  const isModifying = modifyTool !== null;
  const pictures = overlayPicturesOf(canvas);
  if (whole && selected.length > 0) {
    pictures.showSelection(canvas, { scene: whole, selected, handles, isModifying });
  }
  drawHovered(state, scene, canvas);
  if (whole && moved) {
    if ('by' in moved) pictures.showMoving(canvas, { scene: whole, ids: moving }, moved.by);
    else {
      for (const { ids, map } of movedElements(moved, moving)) {
        drawTransformedElements(ctx, whole, ids, map, view, ratio, paper);
      }
    }
  }
  if (whole && waiting.moved.length > 0) pictures.showMoved(canvas, { scene: whole, moved: waiting.moved });
  const story = shownStory(state);
  if (story) {
    drawEditGhosts(ctx, [...added.values(), ...waiting.added], story.index, view, ratio, paper);
    drawGuides(ctx, state.guides.get(story.index) ?? [], view, ratio, paper);
    if (state.showRefLines && activeDatabaseId(state) === null)
      drawReferenceLines(state, story.index, canvas);
  }
  tools.overlay(ctx, view, ratio, paper);
  areas.overlay(ctx, view, ratio, paper);
}

function drawHovered(
  state: ArchicadEditorState,
  { whole, pointer }: OverlayScene,
  { ctx, view, ratio, paper }: OverlayCanvas,
): void {
  const { hovered, tool, modifyTool, drawTool, areaDraft } = state;
  const isIdle = tool === 'arrow' && modifyTool === null && drawTool === null && areaDraft === null;
  if (!whole || hovered === null || !isIdle) return;
  drawHoveredElement(ctx, whole, hovered, view, ratio, paper);
  if (!isPlanOrWorksheetView(activeView(state))) return;
  const element = shownElements(state).get(hovered);
  const segment = element && pointer && hitSnapPoints(element, pointer.plan, REACH_PX / view.scale);
  if (segment) drawEndpointHandles(ctx, segment, view, ratio, paper);
}

/** Draws the lines by which walls are positioned. */
function drawReferenceLines(
  state: ArchicadEditorState,
  story: number,
  { ctx, view, ratio, paper }: OverlayCanvas,
): void {
  toScreenPixels(ctx, ratio);
  setStroke(ctx, paper.dark ? 'rgba(120,200,255,0.9)' : 'rgba(20,110,200,0.9)', 1, [5, 3]);
  ctx.beginPath();
  for (const { wall, story: home } of shownElements(state).values()) {
    if (!wall || home !== story) continue;
    ctx.moveTo(...planToScreen(view, wall.a));
    ctx.lineTo(...planToScreen(view, wall.b));
  }
  ctx.stroke();
}
