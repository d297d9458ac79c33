import type { PlanPoint } from '../../../shared/cad/plan';
import type { PlanPaper, PlanScene } from '../planTypes';
import { Painter } from './Painter';
import { hitsOf, type Piece, piecesOfElement } from './pieces';
import {
  type DrawingSurface,
  fillRuleOf,
  planToScreen,
  setStroke,
  toScreenPixels,
  traceRings,
} from './screen';

type Guids = ReadonlySet<string>;

interface HighlightStyle {
  /** Fill colour over the areas of an element. */
  readonly tint: string;
  readonly line: string;
  /** Line width in CSS pixels. */
  readonly width: number;
}

const SELECTED: HighlightStyle = { tint: 'rgba(124,190,104,0.30)', line: 'rgb(106,178,88)', width: 1.5 };
const PREVIEW: HighlightStyle = { tint: 'rgba(124,190,104,0.16)', line: 'rgba(106,178,88,0.75)', width: 1 };
const HOVERED: HighlightStyle = { tint: 'rgba(52,96,176,0.10)', line: 'rgb(44,98,206)', width: 2.5 };
const SELECTED_IN_EDITOR: HighlightStyle = {
  tint: 'rgba(124,190,104,0.30)',
  line: 'rgb(84,110,76)',
  width: 1,
};

export const accentOf = ({ dark }: PlanPaper): string => (dark ? 'rgb(110,152,255)' : 'rgb(47,107,255)');

export interface HighlightLook {
  readonly selected: Guids;
  /** The elements that the open selection box would select. */
  readonly preview?: Guids;
  /**
   * "lines" highlights the lines and areas as drawn; "tint" highlights the areas where elements can be
   * clicked.
   */
  readonly style?: 'lines' | 'tint';
}

/** Draws the selection in steps, since it may contain the whole plan. */
export function* paintHighlights(
  surface: DrawingSurface,
  scene: PlanScene,
  look: HighlightLook,
): Generator<void> {
  const { selected, preview = new Set(), style } = look;
  if (style === 'lines') {
    yield* paintElements(surface, scene, preview, PREVIEW);
    yield* paintElements(surface, scene, selected, SELECTED);
    return;
  }
  const accent = surface.paper.dark ? '110,152,255' : '47,107,255';
  const previewLine = `rgba(${accent},${surface.paper.dark ? 0.75 : 0.7})`;
  const onlyPreview = [...preview].filter((guid) => !selected.has(guid));
  yield* paintHits(surface, scene, onlyPreview, 'rgba(47,107,255,0.16)', { colour: previewLine, width: 1 });
  yield* paintHits(surface, scene, selected, 'rgba(47,107,255,0.35)', {
    colour: `rgb(${accent})`,
    width: 1.5,
  });
}

function* paintElements(
  surface: DrawingSurface,
  scene: PlanScene,
  guids: Guids,
  { tint, line, width }: HighlightStyle,
): Generator<void> {
  const isArea = ({ drawable }: Piece) => drawable.kind === 'polygon';
  const areas = [...guids].filter((guid) => piecesOfElement(scene, guid).some(isArea));
  yield* paintHits(surface, scene, areas, tint);

  const painter = new Painter(surface);
  for (const guid of guids) {
    for (const piece of piecesOfElement(scene, guid)) {
      if (painter.sees(piece)) painter.outline(piece, line, width);
    }
    yield;
  }
  painter.end();
}

function* paintHits(
  surface: DrawingSurface,
  scene: PlanScene,
  guids: Iterable<string>,
  tint: string,
  outline?: { readonly colour: string; readonly width: number },
): Generator<void> {
  const { ctx, view, region } = surface;
  toScreenPixels(surface);
  for (const guid of guids) {
    for (const hit of hitsOf(scene, guid)) {
      const [left, top] = planToScreen(view, { x: hit.bounds.minX, y: hit.bounds.maxY });
      const [right, bottom] = planToScreen(view, { x: hit.bounds.maxX, y: hit.bounds.minY });
      if (left - 2 > region.x1 || right + 2 < region.x0 || top - 2 > region.y1 || bottom + 2 < region.y0)
        continue;
      traceRings(ctx, view, hit.rings);
      ctx.fillStyle = tint;
      ctx.fill(fillRuleOf(hit));
      if (!outline) continue;
      setStroke(ctx, outline.colour, outline.width);
      ctx.stroke();
    }
    yield;
  }
}

/** Draws the selection of the editor over a plan that was drawn without a selection. */
export function drawSelectedElements(surface: DrawingSurface, scene: PlanScene, guids: Guids): void {
  for (const _ of paintElements(surface, scene, guids, SELECTED_IN_EDITOR));
}

export function drawHoveredElement(surface: DrawingSurface, scene: PlanScene, guid: string): void {
  for (const _ of paintElements(surface, scene, new Set([guid]), HOVERED));
}

export function fillElements(
  surface: DrawingSurface,
  scene: PlanScene,
  guids: Guids,
  colour: string,
  outlineColour?: string,
): void {
  const outline = outlineColour ? { colour: outlineColour, width: 1 } : undefined;
  for (const _ of paintHits(surface, scene, guids, colour, outline));
}

/** Draws a preview of the elements moved by `delta`, in metres. */
export function drawMovedElements(
  surface: DrawingSurface,
  scene: PlanScene,
  guids: Guids,
  delta: PlanPoint,
): void {
  const moved = ({ x, y }: PlanPoint) => ({ x: x + delta.x, y: y + delta.y });
  drawTransformedElements(surface, scene, guids, moved);
}

/** Draws a preview of the elements with each point transformed by `pointMap`. */
export function drawTransformedElements(
  surface: DrawingSurface,
  scene: PlanScene,
  guids: Guids,
  pointMap: (point: PlanPoint) => PlanPoint,
): void {
  const { ctx, view, paper } = surface;
  toScreenPixels(surface);
  ctx.fillStyle = paper.dark ? 'rgba(110,152,255,0.22)' : 'rgba(47,107,255,0.18)';
  setStroke(ctx, accentOf(paper), 1.2, [6, 4]);
  for (const guid of guids) {
    for (const hit of hitsOf(scene, guid)) {
      traceRings(
        ctx,
        view,
        hit.rings.map((ring) => ring.map(pointMap)),
      );
      ctx.fill(fillRuleOf(hit));
      ctx.stroke();
    }
  }
}
