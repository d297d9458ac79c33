import type { PlanScene } from '../planTypes';
import { type HighlightLook, paintHighlights } from './highlights';
import { Painter } from './Painter';
import { piecesOf } from './pieces';
import type { DrawingSurface } from './screen';

/** Number of pieces drawn between two checks of the time. */
const STEP = 200;

/** Draws a plan with its selection. */
export function drawPlanScene(surface: DrawingSurface, scene: PlanScene, look: HighlightLook): void {
  for (const _ of paintScene(surface, scene));
  for (const _ of paintHighlights(surface, scene, look));
}

/** Draws a plan in steps, so that a large one can be spread over several frames. */
export function* paintScene(surface: DrawingSurface, scene: PlanScene): Generator<void> {
  const painter = new Painter(surface);
  let drawn = 0;
  for (const piece of piecesOf(scene.drawables)) {
    if (!painter.sees(piece)) continue;
    painter.draw(piece);
    drawn++;
    if (drawn % STEP === 0) yield;
  }
  painter.end();
}
