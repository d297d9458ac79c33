import type { PlanPoint } from '../../../../../shared/cad/plan';
import { segmentNormal } from '../../../../../shared/geometry/arcs';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { formatMillimetres } from '../../../../kit/text/typedNumber';
import {
  type DrawingSurface,
  LABEL_FONT,
  planToScreen,
  setStroke,
  toScreenPixels,
} from '../../../../plans/draw/screen';
import { drawDimensionLine } from '../../../../plans/tools/dimensionLines';
import { drawPreviewShapes } from '../../../../plans/tools/previewShapes';
import type { SketchLine } from '../../editorTypes';
import type { PlanLine } from '../LineDraft';
import { roundLength } from '../placement/values';
import { DEFAULT_SLOPE } from './sketchData';

const LINE = { light: 'rgb(214, 48, 214)', dark: 'rgb(240, 110, 240)' };
const CULPRIT = 'rgb(229, 72, 77)';
const CHOSEN = 'rgb(47, 107, 255)';

/** Lines to highlight, by their ids. */
export interface SketchMarks {
  readonly culprits: ReadonlySet<string>;
  /** The selected line and the line under the pointer. */
  readonly chosen: readonly (string | null | undefined)[];
}

export function drawSketchLines(
  surface: DrawingSurface,
  lines: readonly SketchLine[],
  { culprits, chosen }: SketchMarks,
): void {
  const { ctx, view, paper } = surface;
  toScreenPixels(surface);
  ctx.lineCap = 'round';
  for (const { id, a, b, slope, angle = DEFAULT_SLOPE } of lines) {
    const usual = paper.dark ? LINE.dark : LINE.light;
    const marked = culprits.has(id) ? CULPRIT : chosen.includes(id) ? CHOSEN : null;
    const colour = marked ?? usual;
    setStroke(ctx, colour, marked ? 2.6 : 1.6);
    ctx.beginPath();
    ctx.moveTo(...planToScreen(view, a));
    ctx.lineTo(...planToScreen(view, b));
    ctx.stroke();
    if (!slope) continue;
    const { x: nx, y: ny } = segmentNormal(a, b);
    const [x, y] = planToScreen(view, { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
    /** Returns the point at a distance in pixels along the line and to its left. */
    const at = (along: number, aside: number) =>
      [x + ny * along + nx * aside, y + nx * along - ny * aside] as const;
    ctx.fillStyle = colour;
    ctx.beginPath();
    ctx.moveTo(...at(-6, 0));
    ctx.lineTo(...at(6, 0));
    ctx.lineTo(...at(0, 9));
    ctx.fill();
    ctx.font = LABEL_FONT;
    ctx.textAlign = 'center';
    ctx.textBaseline = 'middle';
    ctx.fillText(`${roundLength(angle)}°`, ...at(0, 20));
  }
}

/** Draws the lines that a click would add. */
export function drawNewLines(surface: DrawingSurface, lines: readonly PlanLine[], dash = false): void {
  const shapes = lines.map((points) => ({ kind: 'path', points, dash }) as const);
  drawPreviewShapes(surface, shapes, 'place');
}

export function drawLength(surface: DrawingSurface, from: PlanPoint, to: PlanPoint): void {
  drawDimensionLine(surface, from, to, formatMillimetres(pointDistance(from, to)), null);
}
