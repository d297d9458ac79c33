import type { PlanPoint, PlanRing } from '../../../shared/cad/plan';
import type { PlanDrawable, PlanHit, PlanPaper, PlanView, ScreenBox, ScreenPoint } from '../planTypes';

export type DrawingContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** What to draw on, and how. */
export interface Surface {
  readonly ctx: DrawingContext;
  readonly view: PlanView;
  /** Device pixels in a CSS pixel. */
  readonly ratio: number;
  readonly paper: PlanPaper;
  /** What lies wholly outside is left out. */
  readonly region: ScreenBox;
  /** Where the dots of patterns begin; in the canvas's corner when absent. */
  readonly patternOrigin?: ScreenPoint;
}

export function wholeCanvas({ canvas }: DrawingContext, ratio: number): ScreenBox {
  return { x0: 0, y0: 0, x1: canvas.width / ratio, y1: canvas.height / ratio };
}

export function planToScreen(view: PlanView, { x, y }: PlanPoint): [x: number, y: number] {
  return [view.ox + x * view.scale, view.oy - y * view.scale];
}

export function screenToPlan(view: PlanView, x: number, y: number): PlanPoint {
  return { x: (x - view.ox) / view.scale, y: (view.oy - y) / view.scale };
}

/** In CSS pixels, of a pen's weight in millimetres. */
export function penLineWidth(view: PlanView, weight: number): number {
  return Math.max(0.7, weight * 0.1 * view.scale);
}

/** From here on the context takes CSS pixels. */
export function toScreenPixels(ctx: DrawingContext, ratio: number): void {
  ctx.setTransform(ratio, 0, 0, ratio, 0, 0);
}

export function setStroke(
  ctx: DrawingContext,
  colour: string,
  width: number,
  dash: readonly number[] = [],
): void {
  ctx.strokeStyle = colour;
  ctx.lineWidth = width;
  ctx.setLineDash([...dash]);
}

export function traceLine(ctx: DrawingContext, view: PlanView, points: PlanRing, closed: boolean): void {
  points.forEach((point, at) => {
    const [x, y] = planToScreen(view, point);
    if (at === 0) ctx.moveTo(x, y);
    else ctx.lineTo(x, y);
  });
  if (closed && points.length > 0) ctx.closePath();
}

/** Begins a path of closed rings. */
export function traceRings(ctx: DrawingContext, view: PlanView, rings: readonly PlanRing[]): void {
  ctx.beginPath();
  for (const ring of rings) traceLine(ctx, view, ring, true);
}

/** Where bands of one line overlap, the even-odd rule would punch a hole at every corner. */
export function fillRuleOf({ bands }: PlanHit): CanvasFillRule {
  return bands ? 'nonzero' : 'evenodd';
}

/** In CSS pixels. */
export const DOT_RADIUS = 5;

/** Of what is written over a plan, as everywhere in the app; the plan's own texts have the font of drawings. */
export const LABEL_FONT = '11px "Inter Variable", Inter, system-ui, sans-serif';

export function traceDot(ctx: DrawingContext, view: PlanView, at: PlanPoint, radius: number): void {
  const [x, y] = planToScreen(view, at);
  ctx.beginPath();
  ctx.arc(x, y, radius, 0, 2 * Math.PI);
}

/** Begins a path of one arc, which runs counter-clockwise in the plan. */
export function traceArc(
  ctx: DrawingContext,
  view: PlanView,
  { origin, radius, ratio, rotation, start, end }: Extract<PlanDrawable, { kind: 'arc' }>,
): void {
  const [x, y] = planToScreen(view, origin);
  const size = radius * view.scale;
  ctx.beginPath();
  // On screen y points down, so every angle changes its sign.
  ctx.ellipse(x, y, size, size / (ratio || 1), -rotation, -start, -end, true);
}
