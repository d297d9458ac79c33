import type { PlanElement, PlanPath, PlanPoint, PlanRing, Rgb } from '../../../shared/cad/plan';
import { boundsIsEmpty, EMPTY_BOUNDS, extendBounds, joinBounds } from '../../../shared/geometry/bounds';
import { signedArea } from '../../../shared/geometry/rings';
import { minTextScale } from '../draw/textBlocks';
import type { FillSpec, PlanBucket, PlanDrawable, PlanHit, TextLine } from '../planTypes';
import type { StrokeStyle } from './styles';

export interface CutRing {
  readonly ring: PlanRing;
  /** Cut areas of the same group are merged. */
  readonly group: string;
}

type TextPlace = Pick<
  Extract<PlanDrawable, { kind: 'text' }>,
  'align' | 'anchor' | 'minPx' | 'angle' | 'color'
>;

/** Collects everything that one element adds to a scene. */
export class ElementDrawing {
  readonly drawables: { readonly bucket: PlanBucket; readonly drawable: PlanDrawable }[] = [];
  readonly cuts: CutRing[] = [];
  readonly hits: PlanHit[] = [];
  /** Bounds of all hits. */
  bounds = EMPTY_BOUNDS;
  readonly #element: string;

  constructor({ guid }: PlanElement) {
    this.#element = guid;
  }

  polygon(
    bucket: PlanBucket,
    rings: readonly PlanRing[],
    fill: FillSpec,
    options: { readonly rule?: 'nonzero'; readonly shade?: number | undefined } = {},
  ): void {
    this.#add(bucket, { kind: 'polygon', element: this.#element, rings, fill, ...options });
  }

  path(
    bucket: PlanBucket,
    points: PlanRing,
    stroke: StrokeStyle,
    options: { readonly closed?: boolean; readonly shade?: number | undefined } = {},
  ): void {
    const { closed = false, shade } = options;
    this.#add(bucket, { kind: 'path', element: this.#element, points, closed, shade, ...stroke });
  }

  /** Adds the closed outline of every ring with at least two points. */
  outlines(bucket: PlanBucket, rings: readonly PlanRing[], stroke: StrokeStyle, shade?: number): void {
    for (const ring of rings) if (ring.length >= 2) this.path(bucket, ring, stroke, { closed: true, shade });
  }

  /** Adds the lines of a family's plan symbol. */
  symbol(bucket: PlanBucket, lines: readonly PlanPath[], stroke: StrokeStyle): void {
    for (const { points, closed = false } of lines) {
      if (points.length >= 2) this.path(bucket, points, stroke, { closed });
    }
  }

  edges(bucket: PlanBucket, edges: readonly { a: PlanPoint; b: PlanPoint }[], stroke: StrokeStyle): void {
    this.#add(bucket, { kind: 'edges', element: this.#element, edges, ...stroke });
  }

  arc(
    bucket: PlanBucket,
    arc: {
      readonly origin: PlanPoint;
      readonly radius: number;
      readonly ratio?: number;
      readonly rotation?: number;
      readonly start?: number;
      readonly end?: number;
    },
    stroke: StrokeStyle,
  ): void {
    const fullCircle = { ratio: 1, rotation: 0, start: 0, end: 2 * Math.PI };
    this.#add(bucket, { kind: 'arc', element: this.#element, ...fullCircle, ...arc, ...stroke });
  }

  text(bucket: PlanBucket, position: PlanPoint, lines: readonly TextLine[], place: TextPlace): void {
    this.#add(bucket, { kind: 'text', element: this.#element, position, lines, ...place });
  }

  dot(bucket: PlanBucket, at: PlanPoint, color: Rgb): void {
    this.#add(bucket, { kind: 'dot', element: this.#element, at, color });
  }

  cut(ring: PlanRing, group: string): void {
    this.cuts.push({ ring, group });
  }

  /** Adds the areas in which the element can be selected, or thin bands along its lines. */
  hit(rings: readonly PlanRing[], bands = false): void {
    const bounds = extendBounds(EMPTY_BOUNDS, rings.flat());
    if (boundsIsEmpty(bounds)) return;
    const area = rings.reduce((sum, ring) => sum + Math.abs(signedArea(ring)), 0);
    const minScale = this.#textScale;
    this.bounds = joinBounds(this.bounds, bounds);
    this.hits.push({
      element: this.#element,
      rings,
      bounds,
      area,
      ...(bands && { bands }),
      ...(minScale !== null && { minScale }),
    });
  }

  /** Scale from which one of the texts is drawn, or null if the element doesn't consist of texts. */
  get #textScale(): number | null {
    const scales: number[] = [];
    for (const { drawable } of this.drawables) {
      if (drawable.kind !== 'text') return null;
      scales.push(minTextScale(drawable));
    }
    return scales.length > 0 ? Math.min(...scales) : null;
  }

  #add(bucket: PlanBucket, drawable: PlanDrawable): void {
    this.drawables.push({ bucket, drawable });
  }
}
