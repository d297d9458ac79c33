import type { Bounds2, FillSpec, PlanDrawable, PlanView } from '../planTypes';
import { bitPatternFill } from './bitPatterns';
import { paperColourCache } from './colours';
import type { Piece } from './pieces';
import {
  DOT_RADIUS,
  type DrawingSurface,
  penLineWidth,
  setStroke,
  toScreenPixels,
  traceArc,
  traceDot,
  traceRings,
} from './screen';
import { drawTextBlock } from './textBlocks';

/** Size in CSS pixels below which a shape is invisible. */
const MIN_SIZE = 0.5;

/** Returns how far a drawable may extend beyond its defining points, in CSS pixels. */
export function reachOf(drawable: PlanDrawable, view: PlanView): number {
  switch (drawable.kind) {
    case 'polygon':
      return 1;
    case 'dot':
      return DOT_RADIUS + 4; // A highlighted dot has a ring around it.
    case 'text':
      return Infinity; // `drawTextBlock` checks the visibility itself.
    default:
      return penLineWidth(view, drawable.weight);
  }
}

/** Draws the pieces of a plan one by one. */
export class Painter {
  readonly #surface: DrawingSurface;
  readonly #colours: ReturnType<typeof paperColourCache>;
  /** The region to draw, in plan metres. */
  readonly #region: Bounds2;
  /** Origin of the current transform in plan metres, or null while the context uses CSS pixels. */
  #base: Piece['base'] | null = null;

  constructor(surface: DrawingSurface) {
    this.#surface = surface;
    this.#colours = paperColourCache(surface.paper);
    const { region, view } = surface;
    this.#region = {
      minX: (region.x0 - view.ox) / view.scale,
      minY: (view.oy - region.y1) / view.scale,
      maxX: (region.x1 - view.ox) / view.scale,
      maxY: (view.oy - region.y0) / view.scale,
    };
    surface.ctx.lineJoin = 'round';
    surface.ctx.lineCap = 'round';
    toScreenPixels(surface);
  }

  sees({ drawable, bounds }: Piece): boolean {
    const { view } = this.#surface;
    const region = this.#region;
    const reach = reachOf(drawable, view) / view.scale;
    return (
      bounds.minX - reach <= region.maxX &&
      bounds.maxX + reach >= region.minX &&
      bounds.minY - reach <= region.maxY &&
      bounds.maxY + reach >= region.minY
    );
  }

  /** Resets the context to CSS pixels. */
  end(): void {
    this.#toScreenPixels();
  }

  draw(piece: Piece): void {
    const { drawable } = piece;
    const { ctx, view, paper } = this.#surface;
    switch (drawable.kind) {
      case 'polygon':
        if (!this.#isTooSmall(piece)) this.#fill(piece, drawable);
        return;
      case 'edges':
      case 'path':
        if (this.#isTooSmall(piece) || (paper.dark && 'shade' in drawable && drawable.shade !== undefined))
          return;
        this.#toPlanMetres(piece);
        this.#stroke(drawable, 1 / view.scale);
        ctx.stroke(piece.path());
        return;
      case 'arc':
        if (drawable.radius * view.scale < MIN_SIZE) return;
        this.#toScreenPixels();
        this.#stroke(drawable, 1);
        traceArc(ctx, view, drawable);
        ctx.stroke();
        return;
      case 'text':
        this.#toScreenPixels();
        drawTextBlock(this.#surface, drawable, this.#colours.line(drawable.color));
        return;
      case 'dot':
        this.#toScreenPixels();
        ctx.fillStyle = this.#colours.line(drawable.color);
        traceDot(ctx, view, drawable.at, DOT_RADIUS);
        ctx.fill();
    }
  }

  /** Draws a piece in a single colour, and areas as outlines. */
  outline(piece: Piece, colour: string, width: number): void {
    const { drawable } = piece;
    const { ctx, view } = this.#surface;
    switch (drawable.kind) {
      case 'polygon':
      case 'edges':
      case 'path':
        this.#toPlanMetres(piece);
        setStroke(ctx, colour, width / view.scale);
        ctx.stroke(piece.path());
        return;
      case 'arc':
        this.#toScreenPixels();
        setStroke(ctx, colour, width);
        traceArc(ctx, view, drawable);
        ctx.stroke();
        return;
      case 'text':
        this.#toScreenPixels();
        drawTextBlock(this.#surface, drawable, colour);
        return;
      case 'dot': {
        this.#toScreenPixels();
        const ring = Math.max(width, 2);
        setStroke(ctx, colour, ring);
        traceDot(ctx, view, drawable.at, DOT_RADIUS + ring / 2 + 1);
        ctx.stroke();
      }
    }
  }

  #isTooSmall({ bounds }: Piece): boolean {
    const { scale } = this.#surface.view;
    return (bounds.maxX - bounds.minX) * scale < MIN_SIZE && (bounds.maxY - bounds.minY) * scale < MIN_SIZE;
  }

  /** Sets the stroke. `pixel` is the size of a CSS pixel in the current unit of the context. */
  #stroke(
    { color, weight, dash = [] }: Extract<PlanDrawable, { readonly weight: number }>,
    pixel: number,
  ): void {
    const { ctx, view } = this.#surface;
    // Dashes too short to be told apart are slow to draw, so the line becomes solid.
    const period = dash.reduce((sum, part) => sum + part, 0) * view.scale;
    const shown = period < 1 ? [] : dash.map((part) => part * view.scale * pixel);
    setStroke(ctx, this.#colours.line(color), penLineWidth(view, weight) * pixel, shown);
  }

  #fill(piece: Piece, drawable: Extract<PlanDrawable, { kind: 'polygon' }>): void {
    const { ctx, view } = this.#surface;
    const { fill, rings, shade, rule = 'evenodd' } = drawable;
    if (fill.kind === 'solid') {
      this.#toPlanMetres(piece);
      ctx.fillStyle =
        shade === undefined
          ? this.#colours.fill(fill.color, fill.alpha)
          : this.#colours.shaded(fill.color, shade, fill.alpha);
      ctx.fill(piece.path(), rule);
      return;
    }
    if (fill.kind === 'none' && !fill.background) return;
    this.#toScreenPixels();
    traceRings(ctx, view, rings);
    if (fill.background) {
      ctx.fillStyle = this.#colours.fill(fill.background, fill.alpha);
      ctx.fill(rule);
    }
    this.#fillPattern(fill, rule);
  }

  #fillPattern({ kind, pattern: bits, color, alpha }: FillSpec, rule: CanvasFillRule): void {
    const { ctx, ratio, patternOrigin } = this.#surface;
    const pattern =
      kind === 'pattern' &&
      bits &&
      bitPatternFill(ctx, bits, this.#colours.line(color), null, ratio, patternOrigin);
    if (!pattern) return;
    ctx.fillStyle = pattern;
    ctx.globalAlpha = alpha;
    ctx.imageSmoothingEnabled = false;
    ctx.fill(rule);
    ctx.imageSmoothingEnabled = true;
    ctx.globalAlpha = 1;
  }

  #toScreenPixels(): void {
    if (!this.#base) return;
    this.#base = null;
    toScreenPixels(this.#surface);
  }

  #toPlanMetres({ base }: Piece): void {
    if (this.#base && this.#base.x === base.x && this.#base.y === base.y) return;
    this.#base = base;
    const { ctx, ratio, view } = this.#surface;
    const size = ratio * view.scale;
    const x = view.ox + base.x * view.scale;
    const y = view.oy - base.y * view.scale;
    ctx.setTransform(size, 0, 0, -size, ratio * x, ratio * y);
  }
}
