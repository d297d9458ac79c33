import { type DrawingContext, type Surface, toScreenPixels } from '../draw/screen';
import type { PlanPaper, PlanView, ScreenBox, ScreenPoint } from '../planTypes';

/** What a picture is to show. Everything is compared by identity or value; a new one of anything means a new picture. */
export interface Wanted<Content> {
  readonly content: Content;
  readonly view: PlanView;
  readonly paper: PlanPaper;
  /** Of the canvas, in device pixels. */
  readonly width: number;
  readonly height: number;
  readonly ratio: number;
}

interface Picture<Content> {
  readonly of: Wanted<Content>;
  readonly ctx: OffscreenCanvasRenderingContext2D;
  readonly patternOrigin: ScreenPoint;
}

interface Work<Content> extends Picture<Content> {
  readonly steps: Iterator<void>;
}

const NO_SHIFT: ScreenPoint = { x: 0, y: 0 };

/**
 * Keeps a picture of something that takes longer to draw than a frame lasts. While a new one is drawn, a slice a
 * frame, the last one is shown, moved and enlarged to its place; and when the plan is only moved, the picture
 * moves along and nothing but the strips that come into sight is drawn.
 */
export class KeptPicture<Content extends object> {
  readonly #draw: (surface: Surface, content: Content) => Iterable<void>;
  #shown: Picture<Content> | null = null;
  #work: Work<Content> | null = null;
  /** The canvas that was shown before, to be drawn on next. */
  #spare: OffscreenCanvasRenderingContext2D | null = null;

  constructor(draw: (surface: Surface, content: Content) => Iterable<void>) {
    this.#draw = draw;
  }

  /** Draws until a moment of the page's clock; answers whether the picture shows what is wanted. */
  prepare(wanted: Wanted<Content>, deadline: number): boolean {
    while (!this.#shown || !isSame(this.#shown.of, wanted)) {
      // Work on a picture that is no longer wanted goes on: it is still nearer than the one that is shown, and
      // while the plan moves all the time no other would ever be finished.
      this.#work ??= this.#begin(wanted);
      if (!finishes(this.#work, deadline)) return false;
      this.#spare = this.#shown?.ctx ?? null;
      this.#shown = this.#work;
      this.#work = null;
    }
    return true;
  }

  /** Draws what there is to its place in the view. */
  show(ctx: DrawingContext, view: PlanView): void {
    const picture = this.#shown ?? this.#work;
    if (!picture) return;
    const { of } = picture;
    const enlarged = view.scale / of.view.scale;
    const left = (view.ox - of.view.ox * enlarged) * of.ratio;
    const top = (view.oy - of.view.oy * enlarged) * of.ratio;
    ctx.setTransform(enlarged, 0, 0, enlarged, left, top);
    ctx.drawImage(picture.ctx.canvas, 0, 0);
  }

  forget(): void {
    this.#shown = null;
    this.#work = null;
    this.#spare = null;
  }

  #begin(of: Wanted<Content>): Work<Content> {
    const { width, height, ratio, view, paper, content } = of;
    const ctx = this.#blankCanvas(width, height);
    const shift = this.#shown && shiftBetween(this.#shown.of, of);
    let patternOrigin = NO_SHIFT;
    let regions: readonly ScreenBox[] = [{ x0: 0, y0: 0, x1: width, y1: height }];
    if (this.#shown && shift) {
      ctx.drawImage(this.#shown.ctx.canvas, shift.x, shift.y);
      // The dots of patterns have moved along, and the new strips must join them.
      const { x, y } = this.#shown.patternOrigin;
      patternOrigin = { x: x + shift.x / ratio, y: y + shift.y / ratio };
      regions = uncovered(width, height, shift);
    }
    const draw = this.#draw;
    const steps = (function* () {
      for (const { x0, y0, x1, y1 } of regions) {
        ctx.save();
        ctx.beginPath();
        ctx.rect(x0, y0, x1 - x0, y1 - y0);
        ctx.clip();
        const region = { x0: x0 / ratio, y0: y0 / ratio, x1: x1 / ratio, y1: y1 / ratio };
        toScreenPixels(ctx, ratio);
        yield* draw({ ctx, view, ratio, paper, region, patternOrigin }, content);
        ctx.restore();
      }
    })();
    return { of, ctx, patternOrigin, steps };
  }

  #blankCanvas(width: number, height: number): OffscreenCanvasRenderingContext2D {
    const spare = this.#spare;
    this.#spare = null;
    if (spare?.canvas.width === width && spare.canvas.height === height) {
      spare.reset();
      return spare;
    }
    // Drawn by the processor: only so can a slice of the work be measured.
    const ctx = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
    if (!ctx) throw new Error('The browser gives no canvas to draw the plan on.');
    return ctx;
  }
}

function finishes({ steps, ctx }: Work<unknown>, deadline: number): boolean {
  while (!steps.next().done) {
    // Drawing is put off until somebody looks; unread, it would all fall on the frame that shows the picture.
    ctx.getImageData(0, 0, 1, 1);
    if (performance.now() > deadline) return false;
  }
  return true;
}

function isSame(a: Wanted<unknown>, b: Wanted<unknown>): boolean {
  return isSameButForPlace(a, b) && a.view.ox === b.view.ox && a.view.oy === b.view.oy;
}

function isSameButForPlace(a: Wanted<unknown>, b: Wanted<unknown>): boolean {
  return (
    a.content === b.content &&
    a.paper === b.paper &&
    a.width === b.width &&
    a.height === b.height &&
    a.ratio === b.ratio &&
    a.view.scale === b.view.scale
  );
}

/** By how many device pixels a picture has to move to serve for the other; null when it can't. */
function shiftBetween(from: Wanted<unknown>, to: Wanted<unknown>): ScreenPoint | null {
  if (!isSameButForPlace(from, to)) return null;
  const x = (to.view.ox - from.view.ox) * to.ratio;
  const y = (to.view.oy - from.view.oy) * to.ratio;
  const wholeX = Math.round(x);
  const wholeY = Math.round(y);
  const isWhole = Math.abs(x - wholeX) < 1e-3 && Math.abs(y - wholeY) < 1e-3;
  const overlaps = Math.abs(wholeX) < to.width && Math.abs(wholeY) < to.height;
  return isWhole && overlaps ? { x: wholeX, y: wholeY } : null;
}

/** What a picture leaves open after it has moved: a strip at one side, and one above or below. */
function uncovered(width: number, height: number, { x, y }: ScreenPoint): readonly ScreenBox[] {
  const top = Math.max(0, y);
  const bottom = Math.min(height, height + y);
  const strips = [
    y > 0 ? { x0: 0, y0: 0, x1: width, y1: y } : { x0: 0, y0: height + y, x1: width, y1: height },
    x > 0 ? { x0: 0, y0: top, x1: x, y1: bottom } : { x0: width + x, y0: top, x1: width, y1: bottom },
  ];
  return strips.filter(({ x0, y0, x1, y1 }) => x1 > x0 && y1 > y0);
}
