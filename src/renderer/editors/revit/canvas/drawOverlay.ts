import { drawTransformedElements, fillElements } from '../../../plans/draw/highlights';
import type { DrawingContext } from '../../../plans/draw/screen';
import type { PlanPaper, PlanScene, PlanView } from '../../../plans/planTypes';
import { drawEditGhosts } from '../../../plans/tools/previewShapes';
import type { RevitEditor, RevitMove } from '../editorTypes';
import { optimisticElements, revitMovePoint } from '../edits/optimisticEdits';
import { activeViewOverrides } from '../store/readers';

/** Draws over a plan: edits in progress, new elements, revealed elements and the running tool. */
export function drawRevitOverlay(
  { store, tools }: RevitEditor,
  scene: PlanScene,
  ctx: DrawingContext,
  view: PlanView,
  ratio: number,
  paper: PlanPaper,
): void {
  const state = store.getState();
  const { added, moved } = optimisticElements(state);
  const { lastPlaced } = state;
  const { hidden, reveal } = activeViewOverrides(state);
  const tint = (ids: readonly string[], rgb: string, opacity: number) => {
    if (ids.length === 0) return;
    fillElements(ctx, scene, new Set(ids), `rgba(${rgb}, ${opacity})`, view, ratio, `rgb(${rgb})`);
  };
  drawEditGhosts(ctx, [...added.values()], scene.story.index, view, ratio, paper);
  tint(lastPlaced, '47, 107, 255', 0.22);
  for (const [move, ids] of movesOf(moved)) {
    drawTransformedElements(ctx, scene, ids, (point) => revitMovePoint(move, point), view, ratio, paper);
  }
  if (reveal) tint(hidden, '214, 48, 214', 0.28);
  tools.overlay(ctx, view, ratio, paper);
}

/** Groups elements with the same movement, so that they are drawn together. */
function movesOf(moved: ReadonlyMap<string, RevitMove>): Iterable<readonly [RevitMove, ReadonlySet<string>]> {
  const moves = new Map<string, readonly [RevitMove, Set<string>]>();
  for (const [id, move] of moved) {
    const key = `${move.dx} ${move.dy} ${move.turn}`;
    const known = moves.get(key) ?? [move, new Set<string>()];
    known[1].add(id);
    moves.set(key, known);
  }
  return moves.values();
}
