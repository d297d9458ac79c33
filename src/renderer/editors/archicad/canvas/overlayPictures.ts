import { CachedImage } from '../../../plans/canvas/CachedImage';
import { drawSelectedElements, drawTransformedElements } from '../../../plans/draw/highlights';
import { drawPreviewLines, drawVertexHandles } from '../../../plans/draw/overlays';
import type { DrawingSurface } from '../../../plans/draw/screen';
import type { PlanScene, PlanView } from '../../../plans/planTypes';
import type { MovedElements } from '../edits/optimisticEdits';
import type { SelectionHandles } from './selectionHandles';

interface Selection {
  readonly scene: PlanScene;
  readonly selected: readonly string[];
  readonly handles: SelectionHandles;
  /** Whether the selected elements are being changed. */
  readonly isModifying: boolean;
}

interface Moving {
  readonly scene: PlanScene;
  readonly ids: ReadonlySet<string>;
}

/** Draws everything in one step. Larger drawings can yield between steps. */
function drawSelection(
  surface: DrawingSurface,
  { scene, selected, handles, isModifying }: Selection,
): Iterable<void> {
  if (isModifying) drawSelectedElements(surface, scene, new Set(selected));
  drawPreviewLines(surface, handles.outlines, isModifying);
  drawVertexHandles(surface, handles.nodes, handles.special, isModifying);
  return [];
}

function drawMoving(surface: DrawingSurface, { scene, ids }: Moving): Iterable<void> {
  drawTransformedElements(surface, scene, ids, (point) => point);
  return [];
}

/**
 * Margin in device pixels that the image of moving elements has around the window. The image is drawn again
 * whenever they have moved by twice as much, because further elements may have come into view.
 */
const MOVING_MARGIN = 128;

interface Moved {
  readonly scene: PlanScene;
  readonly moved: readonly MovedElements[];
}

function drawMoved(surface: DrawingSurface, { scene, moved }: Moved): Iterable<void> {
  for (const { ids, map } of moved) drawTransformedElements(surface, scene, ids, map);
  return [];
}

/**
 * Caches drawings of selected and moving elements. Hundreds of them may follow the pointer, so they are drawn
 * once and only their image is moved.
 */
class OverlayPictures {
  readonly #selection = new CachedImage<Selection>(drawSelection);
  readonly #moving = new CachedImage<Moving>(drawMoving);
  readonly #moved = new CachedImage<Moved>(drawMoved);

  showSelection(surface: DrawingSurface, selection: Selection): void {
    show(this.#selection, surface, selection, surface.view);
  }

  /** `by` is the distance from their original position, in metres. */
  showMoving(surface: DrawingSurface, moving: Moving, [dx, dy]: readonly [number, number]): void {
    const { ox, oy, scale } = surface.view;
    const x = dx * scale;
    const y = -dy * scale;
    const step = (2 * MOVING_MARGIN) / surface.ratio;
    const drawn = { scale, ox: ox + Math.round(x / step) * step, oy: oy + Math.round(y / step) * step };
    const place = { scale, ox: ox + x, oy: oy + y };
    show(this.#moving, { ...surface, view: drawn }, moving, place, MOVING_MARGIN);
  }

  /** Shows elements at the positions that edits give them. */
  showMoved(surface: DrawingSurface, moved: Moved): void {
    show(this.#moved, surface, moved, surface.view);
  }
}

const pictures = new WeakMap<object, OverlayPictures>();

export function overlayPicturesOf({ ctx }: DrawingSurface): OverlayPictures {
  const known = pictures.get(ctx.canvas) ?? new OverlayPictures();
  pictures.set(ctx.canvas, known);
  return known;
}

/**
 * `place` is the view in which the image is shown. `margin` is the number of device pixels by which the image is larger
 * than the window on each side.
 */
function show<Content extends object>(
  picture: CachedImage<Content>,
  { ctx, view: { scale, ox, oy }, ratio, paper }: DrawingSurface,
  content: Content,
  place: PlanView,
  margin = 0,
): void {
  const width = ctx.canvas.width + 2 * margin;
  const height = ctx.canvas.height + 2 * margin;
  const view = { scale, ox: ox + margin / ratio, oy: oy + margin / ratio };
  picture.prepare({ content, view, paper, width, height, ratio }, Number.POSITIVE_INFINITY);
  ctx.save();
  picture.show(ctx, place);
  ctx.restore();
}
