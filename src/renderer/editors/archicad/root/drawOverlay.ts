import type { PlanPoint } from '../../../../shared/cad/plan';
import { drawHoveredElement, drawTransformedElements } from '../../../plans/draw/highlights';
import type { DrawingContext } from '../../../plans/draw/screen';
import type { PlanPaper, PlanView } from '../../../plans/planTypes';
import { drawEditGhosts } from '../../../plans/tools/previewShapes';
import type { ArchicadEditor, MovedState } from '../editorTypes';
import { mirrorPoint, rotatePoint } from '../geometry/points';
import { shownStory } from '../tools/toolSession';
import type { ShownScene } from './useShownScene';

/** Draws over the plan what lies ahead of it: edits on their way, the hovered element, the running tool. */
export function drawOverlay(
  { store, tools }: ArchicadEditor,
  { whole, moving }: ShownScene,
  ctx: DrawingContext,
  view: PlanView,
  ratio: number,
  paper: PlanPaper,
): void {
  const state = store.getState();
  const { hovered, moved, added } = state;
  const isIdle = state.tool === 'arrow' && state.modifyTool === null && state.drawTool === null;
  if (whole && hovered && isIdle) drawHoveredElement(ctx, whole, hovered, view, ratio, paper);
  if (whole && moved) {
    for (const [ids, map] of movesOf(moved, moving)) {
      drawTransformedElements(ctx, whole, ids, map, view, ratio, paper);
    }
  }
  const story = shownStory(state);
  if (story) drawEditGhosts(ctx, [...added.values()], story.index, view, ratio, paper);
  tools.overlay(ctx, view, ratio, paper);
}

type PointMap = (point: PlanPoint) => PlanPoint;

/** Which elements go where. */
function movesOf(
  moved: MovedState,
  moving: ReadonlySet<string>,
): readonly (readonly [ids: ReadonlySet<string>, map: PointMap])[] {
  const shift =
    ([dx, dy]: readonly [number, number]): PointMap =>
    ({ x, y }) => ({ x: x + dx, y: y + dy });
  if ('offsets' in moved) return [...moved.offsets].map(([id, by]) => [new Set([id]), shift(by)] as const);
  if ('by' in moved) return [[moving, shift(moved.by)]];
  if ('rotate' in moved) {
    const [x, y] = moved.rotate.origin;
    return [[moving, (point) => rotatePoint(point, { x, y }, moved.rotate.angle)]];
  }
  const [a, b] = moved.mirror.map(([x, y]) => ({ x, y }));
  return a && b ? [[moving, (point) => mirrorPoint(point, a, b)]] : [];
}
