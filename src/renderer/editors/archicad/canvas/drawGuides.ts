import type { PlanPoint } from '../../../../shared/cad/plan';
import { type DrawingSurface, planToScreen, setStroke, toScreenPixels } from '../../../plans/draw/screen';

const DASH = [6, 4];
const DASH_LENGTH = 10;

/** Draws infinite lines, each given by two points. */
export function drawGuides(
  surface: DrawingSurface,
  guides: readonly (readonly [PlanPoint, PlanPoint])[],
): void {
  if (guides.length === 0) return;
  const { ctx, view, paper, region } = surface;
  toScreenPixels(surface);
  setStroke(ctx, paper.dark ? 'rgba(255,170,90,0.75)' : 'rgba(220,110,20,0.75)', 1, DASH);
  const { x1: width, y1: height } = region;
  const reach = Math.hypot(width, height);
  for (const [a, b] of guides) {
    const [ax, ay] = planToScreen(view, a);
    const [bx, by] = planToScreen(view, b);
    const length = Math.hypot(bx - ax, by - ay);
    if (length === 0) continue;
    const dx = (bx - ax) / length;
    const dy = (by - ay) / length;
    // Drawn only across the canvas: otherwise every dash of a line hundreds of kilometres long would be
    // drawn.
    const middle = (width / 2 - ax) * dx + (height / 2 - ay) * dy;
    const from = Math.floor((middle - reach) / DASH_LENGTH) * DASH_LENGTH;
    ctx.beginPath();
    ctx.moveTo(ax + dx * from, ay + dy * from);
    ctx.lineTo(ax + dx * (middle + reach), ay + dy * (middle + reach));
    ctx.stroke();
  }
  ctx.setLineDash([]);
}
