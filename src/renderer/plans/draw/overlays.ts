import type { PlanPoint, PlanRing } from '../../../shared/cad/plan';
import { boxSelectMode, MARQUEE_DASH } from '../../kit/marquee';
import type { PlanPaper, PlanView, ScreenBox } from '../planTypes';
import { accentOf, type HighlightLook } from './highlights';
import {
  type DrawingContext,
  type DrawingSurface,
  LABEL_FONT,
  planToScreen,
  setStroke,
  toScreenPixels,
  traceDot,
  traceLine,
  traceRings,
} from './screen';

/** Functions that draw over a plan during editing. Sizes are in CSS pixels. */

export type DashMode = keyof typeof MARQUEE_DASH;

const fillOf = ({ dark }: PlanPaper) => (dark ? 'rgba(255,255,255,0.10)' : 'rgba(110,110,110,0.16)');
const STROKE = 'rgba(120,170,230,0.8)';
const inkOf = ({ dark }: PlanPaper) => (dark ? 'rgb(235,235,235)' : 'rgb(0,0,0)');

/** Begins a path of polylines, each given as alternating x and y coordinates. */
function traceScreenLines(ctx: DrawingContext, ...lines: readonly (readonly number[])[]): void {
  ctx.beginPath();
  for (const line of lines) {
    for (let at = 0; at + 1 < line.length; at += 2) {
      const [x = 0, y = 0] = line.slice(at, at + 2);
      if (at === 0) ctx.moveTo(x, y);
      else ctx.lineTo(x, y);
    }
  }
}

/** Draws a line from a fixed point to the pointer, labelled with its measurement. */
export function drawRubberBand(surface: DrawingSurface, from: PlanPoint, to: PlanPoint, label: string): void {
  const { ctx, view, paper } = surface;
  toScreenPixels(surface);
  const accent = accentOf(paper);
  const [x0, y0] = planToScreen(view, from);
  const [x1, y1] = planToScreen(view, to);
  setStroke(ctx, accent, 1, [4, 3]);
  traceScreenLines(ctx, [x0, y0, x1, y1]);
  ctx.stroke();
  setStroke(ctx, accent, 1);
  traceScreenLines(ctx, [x0 - 5, y0, x0 + 5, y0], [x0, y0 - 5, x0, y0 + 5]);
  ctx.stroke();
  ctx.fillStyle = accent;
  traceDot(ctx, view, to, 2.5);
  ctx.fill();
  if (!label) return;

  ctx.font = `600 ${LABEL_FONT}`;
  const width = ctx.measureText(label).width + 10;
  const x = (x0 + x1) / 2;
  const top = (y0 + y1) / 2 - 20;
  ctx.beginPath();
  ctx.roundRect(x - width / 2, top, width, 16, 3);
  ctx.fillStyle = paper.dark ? 'rgba(18,18,22,0.92)' : 'rgba(255,255,255,0.92)';
  ctx.fill();
  ctx.stroke();
  ctx.fillStyle = accent;
  ctx.textAlign = 'center';
  ctx.textBaseline = 'middle';
  ctx.fillText(label, x, top + 8);
}

/** Draws an unfinished polygon, with a cross at the cursor. */
export function drawPolygonPreview(
  surface: DrawingSurface,
  points: PlanRing,
  cursor: PlanPoint,
  dashMode: DashMode,
  closingPoint?: PlanPoint,
): void {
  const { ctx, view, paper } = surface;
  toScreenPixels(surface);
  ctx.beginPath();
  traceLine(ctx, view, points, points.length >= 3);
  if (points.length >= 3) {
    ctx.fillStyle = fillOf(paper);
    ctx.fill();
  }
  if (closingPoint) traceLine(ctx, view, [cursor, closingPoint], false);
  setStroke(ctx, STROKE, 1, MARQUEE_DASH[dashMode]);
  ctx.stroke();
  drawSnapMarker(surface, cursor);
}

export function drawMarquee(
  surface: DrawingSurface,
  box: ScreenBox,
  style: HighlightLook['style'] = 'tint',
  dashMode?: DashMode,
): void {
  const { ctx, paper } = surface;
  toScreenPixels(surface);
  const { x0, y0, x1, y1 } = box;
  const left = Math.min(x0, x1);
  const top = Math.min(y0, y1);
  const width = Math.abs(x1 - x0);
  const height = Math.abs(y1 - y0);
  if (style === 'lines') {
    ctx.fillStyle = fillOf(paper);
    ctx.fillRect(left, top, width, height);
    setStroke(ctx, STROKE, 1, dashMode ? MARQUEE_DASH[dashMode] : [6, 4]);
    if (dashMode) ctx.strokeRect(left, top, width, height);
    traceScreenLines(ctx, [x0, y0, x1, y1]);
    ctx.stroke();
    drawCross(surface, x0, y0);
    return;
  }
  ctx.fillStyle = paper.dark ? 'rgba(110,152,255,0.12)' : 'rgba(47,107,255,0.08)';
  ctx.fillRect(left, top, width, height);
  setStroke(ctx, accentOf(paper), 1, boxSelectMode(box) === 'touching' ? [5, 4] : []);
  ctx.strokeRect(left + 0.5, top + 0.5, width, height);
}

/** Draws the grid. The context must use CSS pixels. */
export function drawPlanGrid({ ctx, view, region, paper }: DrawingSurface): void {
  const { x1: width, y1: height } = region;
  const { ox, oy, scale } = view;
  const step = (scale >= 12 ? 1 : scale >= 1.2 ? 10 : 100) * scale;
  if (step < 8) return;
  ctx.beginPath();
  // Lines are numbered from the origin, so that they stay in place even if the origin is far away.
  for (let line = Math.floor(-ox / step); ox + line * step <= width; line++) {
    ctx.moveTo(ox + line * step, 0);
    ctx.lineTo(ox + line * step, height);
  }
  for (let line = Math.floor((oy - height) / step); oy - line * step >= 0; line++) {
    ctx.moveTo(0, oy - line * step);
    ctx.lineTo(width, oy - line * step);
  }
  setStroke(ctx, paper.dark ? 'rgba(255,255,255,0.06)' : 'rgba(0,0,0,0.06)', 1);
  ctx.stroke();
}

/** Minimum distance between vertex handles in CSS pixels, so that they don't overlap. */
const HANDLE_ROOM_PX = 8;

/** Returns the nodes that don't overlap on the screen. Of overlapping nodes, the first is kept. */
function withoutOverlaps(nodes: PlanRing, view: PlanView): PlanRing {
  const taken = new Set<string>();
  return nodes.filter((node) => {
    const [x, y] = planToScreen(view, node).map((at) => Math.floor(at / HANDLE_ROOM_PX)) as [number, number];
    for (let dx = -1; dx <= 1; dx++) {
      for (let dy = -1; dy <= 1; dy++) if (taken.has(`${x + dx} ${y + dy}`)) return false;
    }
    taken.add(`${x} ${y}`);
    return true;
  });
}

/** Draws the points by which an element can be dragged. */
export function drawVertexHandles(
  surface: DrawingSurface,
  nodes: PlanRing,
  specialNodes: PlanRing,
  muted = false,
): void {
  const { ctx, view, paper } = surface;
  toScreenPixels(surface);
  ctx.fillStyle = muted ? 'rgb(84,84,84)' : inkOf(paper);
  for (const node of withoutOverlaps(nodes, view)) {
    traceDot(ctx, view, node, 3);
    ctx.fill();
  }
  ctx.fillStyle = 'rgb(176,48,176)';
  for (const node of specialNodes) {
    const [x, y] = planToScreen(view, node);
    traceScreenLines(ctx, [x, y - 4, x + 4, y, x, y + 4, x - 4, y]);
    ctx.fill();
  }
}

export function drawEndpointHandles(
  surface: DrawingSurface,
  segment: { readonly a: PlanPoint; readonly b: PlanPoint; readonly mid: PlanPoint },
): void {
  const { ctx, view, paper } = surface;
  toScreenPixels(surface);
  const ends = [planToScreen(view, segment.a), planToScreen(view, segment.b)] as const;
  ctx.fillStyle = inkOf(paper);
  for (const [x, y] of ends) ctx.fillRect(x - 2.5, y - 2.5, 5, 5);

  const dx = ends[1][0] - ends[0][0];
  const dy = ends[1][1] - ends[0][1];
  const length = Math.hypot(dx, dy) || 1;
  const acrossX = (-dy / length) * 5;
  const acrossY = (dx / length) * 5;
  const [x, y] = planToScreen(view, segment.mid);
  setStroke(ctx, paper.dark ? 'rgb(170,170,170)' : 'rgb(90,90,90)', 1);
  traceScreenLines(ctx, [x - acrossX, y - acrossY, x + acrossX, y + acrossY]);
  ctx.stroke();
}

/** Draws the outlines that an edit would produce. */
export function drawPreviewLines(
  surface: DrawingSurface,
  rings: readonly PlanRing[],
  modifying = false,
): void {
  if (rings.length === 0) return;
  const { ctx, view } = surface;
  toScreenPixels(surface);
  setStroke(ctx, modifying ? 'rgb(84,110,76)' : 'rgb(106,178,88)', 1);
  traceRings(ctx, view, rings);
  ctx.stroke();
}

export function drawSnapMarker(surface: DrawingSurface, point: PlanPoint): void {
  toScreenPixels(surface);
  drawCross(surface, ...planToScreen(surface.view, point));
}

export function drawCross({ ctx, paper }: DrawingSurface, x: number, y: number): void {
  setStroke(ctx, inkOf(paper), 1.5);
  traceScreenLines(ctx, [x - 4, y - 4, x + 4, y + 4], [x - 4, y + 4, x + 4, y - 4]);
  ctx.stroke();
}
