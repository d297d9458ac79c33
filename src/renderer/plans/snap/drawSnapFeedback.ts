import type { PlanPoint } from '../../../shared/cad/plan';
import {
  type DrawingContext,
  type DrawingSurface,
  LABEL_FONT,
  planToScreen,
  setStroke,
  toScreenPixels,
} from '../draw/screen';
import type { PlanPaper, PlanView, ScreenBox } from '../planTypes';
import type { SnapKind, SnapResult } from './snapTypes';

/** SVG paths in CSS pixels, centred on the snapped point. */
const SNAP_MARKER_SHAPES: Readonly<Partial<Record<SnapKind, string>>> = {
  endpoint: 'M-5-5H5V5H-5Z',
  midpoint: 'M0-6L6 5H-6Z',
  intersection: 'M-5-5L5 5M5-5L-5 5',
  perpendicular: 'M-6 5H6M0 5V-6',
  center: 'M5 0A5 5 0 1 1-5 0A5 5 0 1 1 5 0Z',
  connector: 'M6.5 0A6.5 6.5 0 1 1-6.5 0A6.5 6.5 0 1 1 6.5 0ZM-4.5-4.5L4.5 4.5M4.5-4.5L-4.5 4.5',
  nearest: 'M-5-5H5L-5 5H5Z',
  alignment: 'M-3 0H3M0-3V3',
};

const LABEL_GAP = 12;
const LABEL_HEIGHT = 17;

/** Marks the point to which the pointer has snapped and shows the reason. */
export function drawSnapFeedback(surface: DrawingSurface, result: SnapResult | null): void {
  if (!result || (!result.kind && result.guides.length === 0)) return;
  const { ctx, view, paper, region } = surface;
  const { point, kind, label, guides, candidates, index } = result;
  toScreenPixels(surface);
  const colour = paper.dark ? '#f5a25d' : '#d9730d';
  setStroke(ctx, colour, 1, [5, 4]);
  for (const { a, b } of guides) drawGuide(ctx, view, a, b);

  const [x, y] = planToScreen(view, point);
  const marker = kind && SNAP_MARKER_SHAPES[kind];
  if (marker) {
    setStroke(ctx, colour, 1.6);
    ctx.translate(Math.round(x) + 0.5, Math.round(y) + 0.5);
    ctx.stroke(new Path2D(marker));
    toScreenPixels(surface);
  }
  const choice = candidates.length > 1 ? ` (${index + 1}/${candidates.length}, Tab)` : '';
  if (label) drawSnapLabel(ctx, label + choice, [x, y], region, paper);
}

/** Draws a guide that extends beyond both ends, so that it differs from the lines of the plan. */
function drawGuide(ctx: DrawingContext, view: PlanView, a: PlanPoint, b: PlanPoint): void {
  const [ax, ay] = planToScreen(view, a);
  const [bx, by] = planToScreen(view, b);
  const length = Math.hypot(bx - ax, by - ay) || 1;
  const ux = (bx - ax) / length;
  const uy = (by - ay) / length;
  ctx.beginPath();
  ctx.moveTo(ax - ux * 20, ay - uy * 20);
  ctx.lineTo(bx + ux * 40, by + uy * 40);
  ctx.stroke();
}

/**
 * Draws the label to the lower right of the point, or on the opposite side where it would leave the canvas.
 */
function drawSnapLabel(
  ctx: DrawingContext,
  text: string,
  [pointX, pointY]: readonly [number, number],
  { x0, x1, y1 }: ScreenBox,
  { dark }: PlanPaper,
): void {
  ctx.font = LABEL_FONT;
  const width = ctx.measureText(text).width + 10;
  const isLeft = pointX + LABEL_GAP + width > x1;
  // In a narrow canvas, a long label may fit on neither side. It is then shown from its beginning.
  const x = isLeft ? Math.max(x0, pointX - LABEL_GAP - width) : pointX + LABEL_GAP;
  const y = pointY + LABEL_GAP + LABEL_HEIGHT > y1 ? pointY - LABEL_GAP - LABEL_HEIGHT : pointY + LABEL_GAP;
  ctx.fillStyle = dark ? 'rgba(28,28,34,0.95)' : 'rgba(255,255,224,0.97)';
  ctx.fillRect(x, y, width, LABEL_HEIGHT);
  setStroke(ctx, dark ? 'rgba(255,255,255,0.25)' : 'rgba(0,0,0,0.35)', 1);
  ctx.strokeRect(x, y, width, LABEL_HEIGHT);
  ctx.fillStyle = dark ? '#f2f2f2' : '#1b1b1b';
  ctx.textAlign = 'left';
  ctx.textBaseline = 'middle';
  ctx.fillText(text, x + 5, y + LABEL_HEIGHT / 2);
}
