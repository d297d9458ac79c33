import { shallow } from 'zustand/shallow';
import { type DrawingContext, type DrawingSurface, toScreenPixels } from '../draw/screen';
import type { PlanPaper, PlanView, ScreenBox, ScreenPoint } from '../planTypes';

/** What an image shows. Any difference requires a new image. */
export interface Wanted<Content> {
  /** Its fields are compared by identity. */
  readonly content: Content;
  readonly view: PlanView;
  readonly paper: PlanPaper;
  /** Width of the canvas in device pixels. */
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

/**
 * Returns the part of the canvas, in CSS pixels, in which two contents may look different. Null if they have
 * too little in common.
 */
export type FindChangedRegion<Content> = (from: Content, to: Content, view: PlanView) => ScreenBox | null;

const NO_SHIFT: ScreenPoint = { x: 0, y: 0 };

/**
 * Caches the image of something that takes longer to draw than one frame. While a new image is drawn in
 * slices, the last one is shown, moved and scaled to fit the view. If the plan was only panned or edited, the
 * image is reused, and only the newly visible strips and the changed region are drawn.
 */
export class CachedImage<Content extends object> {
  readonly #draw: (surface: DrawingSurface, content: Content) => Iterable<void>;
  readonly #changedRegion: FindChangedRegion<Content>;
  #shown: Picture<Content> | null = null;
  #work: Work<Content> | null = null;
  /**
   * The image shown before the current one. It is shown again if the user returns to the last story, and its
   * canvas is reused otherwise.
   */
  #last: Picture<Content> | null = null;

  constructor(
    draw: (surface: DrawingSurface, content: Content) => Iterable<void>,
    changedRegion: FindChangedRegion<Content> = () => null,
  ) {
    this.#draw = draw;
    this.#changedRegion = changedRegion;
  }

  /** Draws until `deadline`, a time of `performance.now()`. Returns whether the image is up to date. */
  prepare(wanted: Wanted<Content>, deadline: number): boolean {
    while (!this.#shown || !isSame(this.#shown.of, wanted)) {
      if (!this.#work && this.#last && isSame(this.#last.of, wanted)) {
        [this.#shown, this.#last] = [this.#last, this.#shown];
        continue;
      }
      // An outdated image is finished all the same: it is closer to the current view than the shown one, and
      // during continuous panning no image would ever be finished otherwise.
      this.#work ??= this.#begin(wanted);
      if (!finishes(this.#work, deadline)) return false;
      this.#last = this.#shown;
      this.#shown = this.#work;
      this.#work = null;
    }
    return true;
  }

  /** Draws the latest image, transformed to fit the view. */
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
    this.#last = null;
  }

  #begin(of: Wanted<Content>): Work<Content> {
    const { width, height, ratio, view, paper, content } = of;
    const ctx = this.#blankCanvas(width, height);
    const reusable = this.#shown && this.#reusablePart(this.#shown.of, of);
    let patternOrigin = NO_SHIFT;
    let regions: readonly ScreenBox[] = [{ x0: 0, y0: 0, x1: width, y1: height }];
    if (this.#shown && reusable) {
      const { shift } = reusable;
      ctx.drawImage(this.#shown.ctx.canvas, shift.x, shift.y);
      // The pattern dots have moved with the image, and the new strips must line up with them.
      const { x, y } = this.#shown.patternOrigin;
      patternOrigin = { x: x + shift.x / ratio, y: y + shift.y / ratio };
      regions = reusable.regions;
    }
    const draw = this.#draw;
    const steps = (function* () {
      for (const { x0, y0, x1, y1 } of regions) {
        ctx.save();
        ctx.beginPath();
        ctx.rect(x0, y0, x1 - x0, y1 - y0);
        ctx.clip();
        const region = { x0: x0 / ratio, y0: y0 / ratio, x1: x1 / ratio, y1: y1 / ratio };
        const surface = { ctx, view, ratio, paper, region, patternOrigin };
        toScreenPixels(surface);
        yield* draw(surface, content);
        ctx.restore();
      }
    })();
    return { of, ctx, patternOrigin, steps };
  }

  /** Returns how an image must move to be reused, and the regions to draw again. Null if it can't be reused. */
  #reusablePart(from: Wanted<Content>, to: Wanted<Content>) {
    const shift = shiftBetween(from, to);
    if (!shift) return null;
    const { width, height, ratio, view, content } = to;
    const strips = uncovered(width, height, shift);
    if (shallow(from.content, content)) return { shift, regions: strips };
    const changed = this.#changedRegion(from.content, content, view);
    if (!changed) return null;
    // Whole device pixels, because a clip through a pixel would blend the old image with the new one.
    const region = {
      x0: Math.max(0, Math.floor(changed.x0 * ratio)),
      y0: Math.max(0, Math.floor(changed.y0 * ratio)),
      x1: Math.min(width, Math.ceil(changed.x1 * ratio)),
      y1: Math.min(height, Math.ceil(changed.y1 * ratio)),
    };
    return { shift, regions: [region, ...strips].filter(hasArea) };
  }

  #blankCanvas(width: number, height: number): OffscreenCanvasRenderingContext2D {
    const spare = this.#last?.ctx;
    this.#last = null;
    if (spare?.canvas.width === width && spare.canvas.height === height) {
      spare.reset();
      return spare;
    }
    // `willReadFrequently` makes the browser draw on the CPU. Only then can the time of a slice be measured.
    const ctx = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
    if (!ctx) throw new Error('Could not create a canvas to draw the plan on');
    return ctx;
  }
}

function finishes({ steps, ctx }: Work<unknown>, deadline: number): boolean {
  while (!steps.next().done) {
    // Reading a pixel forces the browser to draw now. Otherwise it would defer all drawing to the frame that
    // shows the image.
    ctx.getImageData(0, 0, 1, 1);
    if (performance.now() > deadline) return false;
  }
  return true;
}

function isSame(a: Wanted<unknown>, b: Wanted<unknown>): boolean {
  return (
    shallow(a.content, b.content) && haveSameScale(a, b) && a.view.ox === b.view.ox && a.view.oy === b.view.oy
  );
}

function haveSameScale(a: Wanted<unknown>, b: Wanted<unknown>): boolean {
  return (
    a.paper === b.paper &&
    a.width === b.width &&
    a.height === b.height &&
    a.ratio === b.ratio &&
    a.view.scale === b.view.scale
  );
}

/**
 * Returns the distance in device pixels by which an image must move to match the other, or null if moving it
 * is not enough.
 */
function shiftBetween(from: Wanted<unknown>, to: Wanted<unknown>): ScreenPoint | null {
  if (!haveSameScale(from, to)) return null;
  const x = (to.view.ox - from.view.ox) * to.ratio;
  const y = (to.view.oy - from.view.oy) * to.ratio;
  const wholeX = Math.round(x);
  const wholeY = Math.round(y);
  const isWhole = Math.abs(x - wholeX) < 1e-3 && Math.abs(y - wholeY) < 1e-3;
  const overlaps = Math.abs(wholeX) < to.width && Math.abs(wholeY) < to.height;
  return isWhole && overlaps ? { x: wholeX, y: wholeY } : null;
}

/** Returns the strips that a moved image leaves uncovered: one at the side, and one at the top or bottom. */
function uncovered(width: number, height: number, { x, y }: ScreenPoint): readonly ScreenBox[] {
  const top = Math.max(0, y);
  const bottom = Math.min(height, height + y);
  const strips = [
    y > 0 ? { x0: 0, y0: 0, x1: width, y1: y } : { x0: 0, y0: height + y, x1: width, y1: height },
    x > 0 ? { x0: 0, y0: top, x1: x, y1: bottom } : { x0: width + x, y0: top, x1: width, y1: bottom },
  ];
  return strips.filter(hasArea);
}

const hasArea = ({ x0, y0, x1, y1 }: ScreenBox): boolean => x1 > x0 && y1 > y0;
