import type { PlanStory } from '../../../shared/cad/plan';
import {
  type Bounds2,
  boundsIsEmpty,
  EMPTY_BOUNDS,
  growBounds,
  joinBounds,
} from '../../../shared/geometry/bounds';
import { separateDistant } from '../../../shared/geometry/separateDistant';
import { PLAN_BUCKETS, type PlanBucket, type PlanDrawable, type PlanHit, type PlanScene } from '../planTypes';
import type { ElementDrawing } from './ElementDrawing';

/** Width of the empty margin around the plan, in metres. */
export const MARGIN = 1;

type Buckets = Record<PlanBucket, PlanDrawable[]>;

/** Returns the draw level of an element's drawables, which may differ between buckets. */
export type DrawLevel = (bucket: PlanBucket) => number;

export const ONE_LEVEL: DrawLevel = () => 0;

export interface SceneFrame {
  /** Bounds that the view has of its own. */
  readonly frame?: Bounds2 | undefined;
  /** Whether the frame is a sheet of paper, which is always shown whole. */
  readonly isSheet?: boolean;
  /** Width of the empty margin around the drawing, in metres. */
  readonly margin?: number;
}

/** Sorts the drawables of all elements by draw level, and within each level by bucket. */
export class SceneBuilder {
  readonly #levels = new Map<number, Buckets>();
  readonly #hits: PlanHit[] = [];
  /** Bounds of each element that can be selected. */
  readonly #elements: Bounds2[] = [];
  #count = 0;

  add({ drawables, hits, bounds }: ElementDrawing, level = ONE_LEVEL): void {
    this.#count++;
    for (const { bucket, drawable } of drawables) this.on(level(bucket))[bucket].push(drawable);
    for (const hit of hits) this.#hits.push(hit);
    if (!boundsIsEmpty(bounds)) this.#elements.push(bounds);
  }

  on(level: number): Buckets {
    const existing = this.#levels.get(level);
    if (existing) return existing;
    const buckets: Buckets = {
      zones: [],
      below: [],
      cutFills: [],
      cutLines: [],
      openings: [],
      overhead: [],
      regions: [],
      annotations: [],
      stamps: [],
    };
    this.#levels.set(level, buckets);
    return buckets;
  }

  build(
    story: PlanStory,
    { frame = EMPTY_BOUNDS, isSheet = false, margin = MARGIN }: SceneFrame = {},
  ): PlanScene {
    const levels = [...this.#levels].sort(([a], [b]) => a - b).map(([, buckets]) => buckets);
    const lists = levels.flatMap((buckets) => PLAN_BUCKETS.map((bucket) => buckets[bucket]));
    const stamps = levels.map((buckets) => buckets.stamps);
    const none: PlanDrawable[] = [];
    const boundsOf = (elements: readonly Bounds2[], around: Bounds2) => {
      const bounds = elements.reduce(joinBounds, around);
      return boundsIsEmpty(bounds) ? EMPTY_BOUNDS : growBounds(bounds, margin);
    };
    const bounds = boundsOf(this.#elements, frame);
    const { main, distant } = separateDistant(
      this.#elements.map((element) => ({ element, box: boxOf(element) })),
    );
    const mainElements = main.map(({ element }) => element);
    // The frame of a view that is no sheet also encloses the distant elements.
    const mainFrame = isSheet ? frame : EMPTY_BOUNDS;
    return {
      story,
      drawables: none.concat(...lists, ...stamps),
      hits: this.#hits,
      bounds,
      mainBounds: distant.length > 0 ? boundsOf(mainElements, mainFrame) : bounds,
      count: this.#count,
    };
  }
}

const boxOf = ({ minX, minY, maxX, maxY }: Bounds2) => ({
  min: { x: minX, y: minY, z: 0 },
  max: { x: maxX, y: maxY, z: 0 },
});
