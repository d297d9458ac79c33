import type { PlanPoint, PlanRing } from '../../../shared/cad/plan';
import type { PlanDrawable, PlanHit, PlanPaper, PlanView, ScreenBox, ScreenPoint } from '../planTypes';

export type DrawingContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** A canvas context with everything needed to draw plans, and previews over them. */
export interface DrawingSurface {
  readonly ctx: DrawingContext;
  readonly view: PlanView;
  /** Number of device pixels per CSS pixel. */
  readonly ratio: number;
  readonly paper: PlanPaper;
  /** The region to draw, in CSS pixels. Shapes outside it are skipped. */
  readonly region: ScreenBox;
  /** Origin of pattern dots. By default, the corner of the canvas. */
  readonly patternOrigin?: ScreenPoint;
}

/** Returns a surface that covers the whole canvas. */
export function wholeCanvas(
  ctx: DrawingContext,
  view: PlanView,
  ratio: number,
  paper: PlanPaper,
): DrawingSurface {
  const { width, height } = ctx.canvas;
  return { ctx, view, ratio, paper, region: { x0: 0, y0: 0, x1: width / ratio, y1: height / ratio } };
}

export function planToScreen(view: PlanView, { x, y }: PlanPoint): [x: number, y: number] {
  return [view.ox + x * view.scale, view.oy - y * view.scale];
}

export function screenToPlan(view: PlanView, x: number, y: number): PlanPoint {
  return { x: (x - view.ox) / view.scale, y: (view.oy - y) / view.scale };
}

/** Returns the line width in CSS pixels for a pen weight in millimetres. */
export function penLineWidth(view: PlanView, weight: number): number {
  return Math.max(0.7, weight * 0.1 * view.scale);
}

/** Makes the context use CSS pixels. */
export function toScreenPixels({ ctx, ratio }: DrawingSurface): void {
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

/** Bands along one line overlap at its corners, where the even-odd rule would leave holes. */
export function fillRuleOf({ bands }: PlanHit): CanvasFillRule {
  return bands ? 'nonzero' : 'evenodd';
}

/** Radius in CSS pixels. */
export const DOT_RADIUS = 5;

/**
 * Font of labels over the plan, the same as in the rest of the app. Texts of the plan itself use a drawing
 * font.
 */
export const LABEL_FONT = '11px "Inter Variable", Inter, system-ui, sans-serif';

export function traceDot(ctx: DrawingContext, view: PlanView, at: PlanPoint, radius: number): void {
  const [x, y] = planToScreen(view, at);
  ctx.beginPath();
  ctx.arc(x, y, radius, 0, 2 * Math.PI);
}

/** Begins a path with one arc, which runs counterclockwise in the plan. */
export function traceArc(
  ctx: DrawingContext,
  view: PlanView,
  { origin, radius, ratio, rotation, start, end }: Extract<PlanDrawable, { kind: 'arc' }>,
): void {
  const [x, y] = planToScreen(view, origin);
  const size = radius * view.scale;
  ctx.beginPath();
  // On the screen the y axis points down, so all angles change their sign.
  ctx.ellipse(x, y, size, size / (ratio || 1), -rotation, -start, -end, true);
}
