import { drawTransformedElements, fillElements } from '../../../plans/draw/highlights';
import type { DrawingSurface } from '../../../plans/draw/screen';
import type { PlanScene } from '../../../plans/planTypes';
import { drawEditGhosts } from '../../../plans/tools/previewShapes';
import type { RevitEditor, RevitMove } from '../editorTypes';
import { optimisticElements, revitMovePoint } from '../edits/optimisticEdits';
import { activeViewOverrides } from '../store/readers';

/** Draws over a plan: edits in progress, new elements, revealed elements and the running tool. */
export function drawRevitOverlay(
  surface: DrawingSurface,
  { store, tools }: RevitEditor,
  scene: PlanScene,
): void {
  const state = store.getState();
  const { added, moved } = optimisticElements(state);
  const { lastPlaced } = state;
  const { hidden, reveal } = activeViewOverrides(state);
  const tint = (ids: readonly string[], rgb: string, opacity: number) => {
    if (ids.length === 0) return;
    fillElements(surface, scene, new Set(ids), `rgba(${rgb}, ${opacity})`, `rgb(${rgb})`);
  };
  drawEditGhosts(surface, [...added.values()], scene.story.index);
  tint(lastPlaced, '47, 107, 255', 0.22);
  for (const [move, ids] of movesOf(moved)) {
    drawTransformedElements(surface, scene, ids, (point) => revitMovePoint(move, point));
  }
  if (reveal) tint(hidden, '214, 48, 214', 0.28);
  tools.overlay(surface);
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
