import type { PlanPoint, PlanRing } from '../../../shared/cad/plan';
import {
  type DrawingSurface,
  LABEL_FONT,
  planToScreen,
  setStroke,
  toScreenPixels,
  traceLine,
  traceRings,
} from '../draw/screen';

/** A preview of what a tool will create, or has sent to the CAD program. Coordinates are in plan metres. */
export type PreviewShape =
  | { readonly kind: 'poly'; readonly rings: readonly PlanRing[] }
  | { readonly kind: 'path'; readonly points: PlanRing; readonly closed?: boolean; readonly dash?: boolean }
  /** Angles in radians, counterclockwise. */
  | {
      readonly kind: 'arc';
      readonly center: PlanPoint;
      readonly r: number;
      readonly start: number;
      readonly end: number;
    }
  | { readonly kind: 'circle'; readonly center: PlanPoint; readonly r: number }
  | { readonly kind: 'label'; readonly at: PlanPoint; readonly text: string };

/** Returns an upright cross. `reach` is the length of each arm in metres. */
export const crossShapes = ({ x, y }: PlanPoint, reach: number): readonly PreviewShape[] => [
  {
    kind: 'path',
    points: [
      { x: x - reach, y },
      { x: x + reach, y },
    ],
  },
  {
    kind: 'path',
    points: [
      { x, y: y - reach },
      { x, y: y + reach },
    ],
  },
];

interface PreviewStyle {
  readonly fill: string;
  readonly stroke: string;
  readonly darkStroke: string;
  readonly dash: readonly number[];
}

const DASHED = [6, 4];

const PREVIEW_STYLES = {
  place: {
    fill: 'rgba(47,107,255,0.22)',
    stroke: 'rgb(47,107,255)',
    darkStroke: 'rgb(120,160,255)',
    dash: [],
  },
  refused: {
    fill: 'rgba(229,72,77,0.22)',
    stroke: 'rgb(229,72,77)',
    darkStroke: 'rgb(255,120,120)',
    dash: [],
  },
  placed: {
    fill: 'rgba(47,107,255,0.14)',
    stroke: 'rgb(47,107,255)',
    darkStroke: 'rgb(120,160,255)',
    dash: DASHED,
  },
  queued: {
    fill: 'rgba(240,180,41,0.22)',
    stroke: 'rgb(199,140,10)',
    darkStroke: 'rgb(199,140,10)',
    dash: DASHED,
  },
  edit: { fill: 'rgba(0,0,0,0)', stroke: 'rgb(72,72,72)', darkStroke: 'rgb(200,200,200)', dash: [] },
} as const satisfies Record<string, PreviewStyle>;

export function drawPreviewShapes(
  surface: DrawingSurface,
  shapes: readonly PreviewShape[],
  style: keyof typeof PREVIEW_STYLES,
): void {
  if (shapes.length === 0) return;
  const { ctx, paper } = surface;
  toScreenPixels(surface);
  ctx.lineJoin = 'round';
  ctx.lineCap = 'round';
  const { fill, stroke, darkStroke, dash } = PREVIEW_STYLES[style];
  for (const shape of shapes) {
    setStroke(ctx, paper.dark ? darkStroke : stroke, 1.3, dash);
    ctx.fillStyle = fill;
    drawShape(surface, shape);
  }
  ctx.setLineDash([]);
}

function drawShape({ ctx, view, paper }: DrawingSurface, shape: PreviewShape): void {
  switch (shape.kind) {
    case 'poly':
      traceRings(ctx, view, shape.rings);
      ctx.fill('evenodd');
      ctx.stroke();
      return;
    case 'path':
      if (shape.dash) ctx.setLineDash([5, 4]);
      ctx.beginPath();
      traceLine(ctx, view, shape.points, shape.closed === true);
      ctx.stroke();
      return;
    case 'arc': {
      const [x, y] = planToScreen(view, shape.center);
      ctx.beginPath();
      ctx.arc(x, y, shape.r * view.scale, -shape.start, -shape.end, shape.end > shape.start);
      ctx.stroke();
      return;
    }
    case 'circle': {
      const [x, y] = planToScreen(view, shape.center);
      ctx.beginPath();
      ctx.arc(x, y, Math.max(2, shape.r * view.scale), 0, 2 * Math.PI);
      ctx.fill();
      ctx.stroke();
      return;
    }
    case 'label': {
      const [x, y] = planToScreen(view, shape.at);
      ctx.font = `600 ${LABEL_FONT}`;
      ctx.textAlign = 'center';
      ctx.textBaseline = 'middle';
      ctx.fillStyle = paper.dark ? '#dfe6ff' : '#17388a';
      shape.text.split('\n').forEach((line, at) => {
        ctx.fillText(line, x, y + at * 13);
      });
    }
  }
}

/** A preview of an edit that the CAD program has not completed yet. */
export interface EditGhost {
  readonly story: number;
  readonly shapes: readonly PreviewShape[];
  /** Whether the edit waits for others to finish. */
  readonly queued: boolean;
}

export function drawEditGhosts(surface: DrawingSurface, ghosts: readonly EditGhost[], story: number): void {
  for (const ghost of ghosts) {
    if (ghost.story !== story) continue;
    drawPreviewShapes(surface, ghost.shapes, ghost.queued ? 'queued' : 'placed');
  }
}
