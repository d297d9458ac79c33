import type { PlanPoint } from '../../../shared/cad/plan';
import { pointDistance } from '../../../shared/geometry/rings';
import { formatMillimetres, lengthText } from '../../kit/text/typedNumber';
import { drawRubberBand } from '../draw/overlays';
import { type DrawingSurface, LABEL_FONT, planToScreen, setStroke, toScreenPixels } from '../draw/screen';
import type { PlanPaper } from '../planTypes';
import type { TypedSides } from './toolTypes';

/** Draws measurements while a tool is in use. Sizes are in CSS pixels. */

const dimensionColour = ({ dark }: PlanPaper) => (dark ? 'rgb(110,152,255)' : 'rgb(30,92,214)');

/** Draws a dimension beside a segment: to its left on the screen, or to its right if `side` is -1. */
export function drawDimensionLine(
  surface: DrawingSurface,
  from: PlanPoint,
  to: PlanPoint,
  text: string,
  typed: string | null,
  side: 1 | -1 = 1,
): void {
  const { ctx, view, paper } = surface;
  const [ax, ay] = planToScreen(view, from);
  const [bx, by] = planToScreen(view, to);
  const length = Math.hypot(bx - ax, by - ay);
  if (length < 4) return;
  const ux = (bx - ax) / length;
  const uy = (by - ay) / length;
  const nx = uy * side;
  const ny = -ux * side;

  toScreenPixels(surface);
  setStroke(ctx, dimensionColour(paper), 1);
  ctx.beginPath();
  const line = (x0: number, y0: number, x1: number, y1: number) => {
    ctx.moveTo(x0, y0);
    ctx.lineTo(x1, y1);
  };
  for (const [x, y] of [
    [ax, ay],
    [bx, by],
  ] as const) {
    line(x + nx * 4, y + ny * 4, x + nx * 22, y + ny * 22);
    const endX = x + nx * 18;
    const endY = y + ny * 18;
    const tickX = (ux + nx) * 4;
    const tickY = (uy + ny) * 4;
    line(endX - tickX, endY - tickY, endX + tickX, endY + tickY);
  }
  line(ax + nx * 18, ay + ny * 18, bx + nx * 18, by + ny * 18);
  ctx.stroke();
  const x = (ax + bx) / 2 + nx * 28;
  const y = (ay + by) / 2 + ny * 28;
  drawDimensionLabel(surface, typed === null ? text : `${typed}|`, x, y, typed !== null);
}

/** Draws the lengths of two adjacent sides of a rectangle, or what the user types for them. */
export function drawSideLengths(
  surface: DrawingSurface,
  sides: readonly (readonly [from: PlanPoint, to: PlanPoint])[],
  typed: TypedSides | null,
): void {
  const [a, b] = sides[0] ?? [];
  const c = sides[1]?.[1];
  // Outside the rectangle, so that the lengths don't cover each other.
  const outside = a && b && c && (b.x - a.x) * (c.y - b.y) - (b.y - a.y) * (c.x - b.x) > 0 ? -1 : 1;
  for (const [from, to] of sides) {
    const isHorizontal = Math.abs(to.x - from.x) > Math.abs(to.y - from.y);
    const text = typed && (isHorizontal ? typed.horizontal : typed.vertical);
    const length = formatMillimetres(pointDistance(from, to));
    drawDimensionLine(surface, from, to, length, text, outside);
  }
}

/** Draws the distance between a fixed point and the pointer, or the typed length. */
export function drawDistance(
  surface: DrawingSurface,
  from: PlanPoint,
  to: PlanPoint,
  typed: string | null,
): void {
  if (typed !== null) drawDimensionLine(surface, from, to, '', typed);
  else drawRubberBand(surface, from, to, lengthText(pointDistance(from, to)));
}

/** Draws a short label with a background, `above` pixels above a point. */
export function drawToolLabel(surface: DrawingSurface, at: PlanPoint, text: string, above: number): void {
  const [x, y] = planToScreen(surface.view, at);
  toScreenPixels(surface);
  drawDimensionLabel(surface, text, x, y - above);
}

function drawDimensionLabel(
  { ctx, paper }: DrawingSurface,
  text: string,
  x: number,
  y: number,
  isActive = false,
): void {
  ctx.font = `${isActive ? '600 ' : ''}${LABEL_FONT}`;
  const width = ctx.measureText(text).width + 10;
  const ground = isActive
    ? { light: 'rgba(224,236,255,0.98)', dark: 'rgba(40,60,110,0.96)' }
    : { light: 'rgba(255,255,255,0.94)', dark: 'rgba(18,18,22,0.92)' };
  ctx.fillStyle = paper.dark ? ground.dark : ground.light;
  ctx.fillRect(x - width / 2, y - 8, width, 16);
  setStroke(ctx, dimensionColour(paper), 1);
  ctx.strokeRect(x - width / 2, y - 8, width, 16);
  ctx.fillStyle = paper.dark ? '#e8eeff' : '#123c8c';
  ctx.textAlign = 'center';
  ctx.textBaseline = 'middle';
  ctx.fillText(text, x, y);
}

/** Draws the angle between a segment and the horizontal. Horizontal segments need no label. */
export function drawAngleArc(surface: DrawingSurface, from: PlanPoint, to: PlanPoint): void {
  const { ctx, view, paper } = surface;
  const [x, y] = planToScreen(view, from);
  const radians = Math.atan2(to.y - from.y, to.x - from.x);
  const degrees = ((radians * 180) / Math.PI + 360) % 360;
  const isStraight = [0, 180, 360].some((angle) => Math.abs(degrees - angle) <= 0.05);
  if (pointDistance(from, to) * view.scale < 40 || isStraight) return;

  toScreenPixels(surface);
  setStroke(ctx, dimensionColour(paper), 1, [3, 3]);
  ctx.beginPath();
  ctx.moveTo(x, y);
  ctx.lineTo(x + 38, y);
  ctx.stroke();
  ctx.setLineDash([]);
  const turn = (degrees * Math.PI) / 180;
  ctx.beginPath();
  ctx.arc(x, y, 28, 0, -turn, true);
  ctx.stroke();
  const text = `${Number(degrees.toFixed(degrees < 10 ? 2 : 1))}°`;
  drawDimensionLabel(surface, text, x + 50 * Math.cos(turn / 2), y - 50 * Math.sin(turn / 2));
}

/** Draws the distances between an object on a wall and the ends of the wall. */
export function drawWallEndDimensions(
  surface: DrawingSurface,
  a: PlanPoint,
  b: PlanPoint,
  nearEdge: number,
  farEdge: number,
  side: 1 | -1 = 1,
): void {
  const length = pointDistance(a, b);
  if (length < 1e-6) return;
  const along = (metres: number) => ({
    x: a.x + ((b.x - a.x) / length) * metres,
    y: a.y + ((b.y - a.y) / length) * metres,
  });
  for (const [from, to] of [
    [0, nearEdge],
    [farEdge, length],
  ] as const) {
    if (to - from <= 0.001) continue;
    const text = formatMillimetres(to - from);
    drawDimensionLine(surface, along(from), along(to), text, null, side);
  }
}
