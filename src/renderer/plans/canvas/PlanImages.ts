import { changedRegion } from '../draw/changedRegion';
import { cssColour } from '../draw/colours';
import { paintScene } from '../draw/drawPlanScene';
import { type HighlightLook, paintHighlights } from '../draw/highlights';
import { drawPlanGrid } from '../draw/overlays';
import type { DrawingContext, DrawingSurface } from '../draw/screen';
import type { PlanScene } from '../planTypes';
import { CachedImage, type FindChangedRegion, type Wanted } from './CachedImage';

export interface PlanPicture {
  readonly scene: PlanScene | null;
  readonly grid: boolean;
  readonly look: Required<HighlightLook>;
}

type Place = Omit<Wanted<unknown>, 'content'>;

type Ground = Pick<PlanPicture, 'scene' | 'grid'>;
type Highlights = Pick<PlanPicture, 'scene'> & PlanPicture['look'];

/**
 * Caches the plan and its selection as two images. The selection changes with every selection box, which must
 * not redraw the whole plan.
 */
export class PlanImages {
  readonly #ground = new CachedImage<Ground>(paintGround, changedGround);
  readonly #highlights = new CachedImage<Highlights>(paintSelection);

  /** Draws until `deadline`. Returns whether everything is up to date. */
  paint(ctx: DrawingContext, { scene, grid, look }: PlanPicture, place: Place, deadline: number): boolean {
    const isGroundDone = this.#ground.prepare({ ...place, content: { scene, grid } }, deadline);

    const hasHighlights = scene !== null && look.selected.size + look.preview.size > 0;
    if (!hasHighlights) this.#highlights.forget();
    const areHighlightsDone =
      !hasHighlights || this.#highlights.prepare({ ...place, content: { scene, ...look } }, deadline);

    ctx.resetTransform();
    ctx.fillStyle = cssColour(place.paper.rgb);
    ctx.fillRect(0, 0, place.width, place.height);
    this.#ground.show(ctx, place.view);
    this.#highlights.show(ctx, place.view);
    return isGroundDone && areHighlightsDone;
  }
}

const changedGround: FindChangedRegion<Ground> = (from, to, view) =>
  from.scene && to.scene && from.grid === to.grid ? changedRegion(from.scene, to.scene, view) : null;

function* paintGround(surface: DrawingSurface, { scene, grid }: Ground): Generator<void> {
  const { ctx, paper, region } = surface;
  ctx.fillStyle = cssColour(paper.rgb);
  ctx.fillRect(region.x0, region.y0, region.x1 - region.x0, region.y1 - region.y0);
  if (grid) drawPlanGrid(surface);
  if (scene) yield* paintScene(surface, scene);
}

function* paintSelection(surface: DrawingSurface, { scene, ...look }: Highlights): Generator<void> {
  if (scene) yield* paintHighlights(surface, scene, look);
}
