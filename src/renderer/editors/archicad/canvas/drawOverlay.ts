import { drawHoveredElement, drawTransformedElements } from '../../../plans/draw/highlights';
import { drawEndpointHandles } from '../../../plans/draw/overlays';
import { type DrawingSurface, planToScreen, setStroke, toScreenPixels } from '../../../plans/draw/screen';
import type { PlanPointer } from '../../../plans/planTypes';
import { drawEditGhosts } from '../../../plans/tools/previewShapes';
import type { ArchicadEditor, ArchicadEditorState } from '../editorTypes';
import { combineMovements, movedElements } from '../edits/optimisticEdits';
import { hitSnapPoints } from '../geometry/hits';
import { activeDatabaseId, activePlan, activeView, isPlanOrWorksheetView } from '../store/readers';
import { shownStory } from '../tools/toolSession';
import { REACH_PX } from './canvasActions';
import { drawGuides } from './drawGuides';
import { overlayPicturesOf } from './overlayPictures';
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
  surface: DrawingSurface,
  { store, tools, areas }: ArchicadEditor,
  scene: OverlayScene,
): void {
  const { whole, moving, waiting, handles } = scene;
  const state = store.getState();
  const { selected, moved, modifyTool } = state;
  const isModifying = modifyTool !== null;
  const pictures = overlayPicturesOf(surface);
  if (whole && selected.length > 0) {
    pictures.showSelection(surface, { scene: whole, selected, handles, isModifying });
  }
  drawHovered(surface, state, scene);
  const isMovedAgain = moved !== null && waiting.moved.some(({ ids }) => moved.ids.some((id) => ids.has(id)));
  if (whole && moved && !isMovedAgain) {
    if ('by' in moved) pictures.showMoving(surface, { scene: whole, ids: moving }, moved.by);
    else {
      for (const { ids, map } of movedElements(moved, moving)) {
        drawTransformedElements(surface, whole, ids, map);
      }
    }
  }
  if (whole && waiting.moved.length > 0) {
    const shown = isMovedAgain
      ? combineMovements([...waiting.movements, moved], activePlan(state)?.elements ?? [])
      : waiting.moved;
    pictures.showMoved(surface, { scene: whole, moved: shown });
  }
  const story = shownStory(state);
  if (story) {
    drawEditGhosts(surface, waiting.added, story.index);
    drawGuides(surface, state.guides.get(story.index) ?? []);
    if (state.showRefLines && activeDatabaseId(state) === null)
      drawReferenceLines(surface, state, story.index);
  }
  tools.overlay(surface);
  areas.overlay(surface);
}

function drawHovered(
  surface: DrawingSurface,
  state: ArchicadEditorState,
  { whole, pointer }: OverlayScene,
): void {
  const { hovered, tool, modifyTool, drawTool, areaDraft } = state;
  const isIdle = tool === 'arrow' && modifyTool === null && drawTool === null && areaDraft === null;
  if (!whole || hovered === null || !isIdle) return;
  drawHoveredElement(surface, whole, hovered);
  if (!isPlanOrWorksheetView(activeView(state))) return;
  const element = shownElements(state).get(hovered);
  const segment = element && pointer && hitSnapPoints(element, pointer.plan, REACH_PX / surface.view.scale);
  if (segment) drawEndpointHandles(surface, segment);
}

/** Draws the lines by which walls are positioned. */
function drawReferenceLines(surface: DrawingSurface, state: ArchicadEditorState, story: number): void {
  const { ctx, view, paper } = surface;
  toScreenPixels(surface);
  setStroke(ctx, paper.dark ? 'rgba(120,200,255,0.9)' : 'rgba(20,110,200,0.9)', 1, [5, 3]);
  ctx.beginPath();
  for (const { wall, story: home } of shownElements(state).values()) {
    if (!wall || home !== story) continue;
    ctx.moveTo(...planToScreen(view, wall.a));
    ctx.lineTo(...planToScreen(view, wall.b));
  }
  ctx.stroke();
}
