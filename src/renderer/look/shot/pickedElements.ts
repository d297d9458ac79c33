import { roundTo } from '../../../shared/geometry/roundTo';
import { LOOK_LIMITS, type LookShot } from '../../../shared/records/look';

/** Scale of the image in which elements are identified. A smaller image is sufficient and faster. */
export const PICK_SCALE = 0.5;

export const pickSize = (pixels: number): number => Math.max(1, Math.round(pixels * PICK_SCALE));

/** The element that each pixel shows. */
export interface PickImage {
  readonly width: number;
  readonly height: number;
  /** Row by row, the index of the element in the caller's list, or -1 if there is none. */
  readonly elements: Int32Array;
  /** Whether the lowest row comes first, as in data from the graphics card. */
  readonly upwards?: boolean;
  /** Row by row from the top, 1 if a tag would cover a text. */
  readonly covering?: Uint8Array;
}

export function coversText({ width, covering }: PickImage, [x, y]: ElementTag['at']): boolean {
  return covering?.[Math.floor(y * PICK_SCALE) * width + Math.floor(x * PICK_SCALE)] === 1;
}

export interface VisibleElement {
  readonly element: number;
  readonly pixels: number;
  /** Centre of the element's pixels, counted from the top left. */
  readonly column: number;
  readonly row: number;
}

/** Returns the visible elements, in the order of the caller's list. */
export function visibleElements({ width, height, elements, upwards }: PickImage): VisibleElement[] {
  const sums = new Map<number, { pixels: number; columns: number; rows: number }>();
  for (let line = 0; line < height; line += 1) {
    const row = upwards ? height - 1 - line : line;
    for (let column = 0; column < width; column += 1) {
      const element = elements[line * width + column] ?? -1;
      if (element < 0) continue;
      const sum = sums.get(element) ?? { pixels: 0, columns: 0, rows: 0 };
      if (sum.pixels === 0) sums.set(element, sum);
      sum.pixels += 1;
      sum.columns += column;
      sum.rows += row;
    }
  }
  return [...sums]
    .sort(([one], [other]) => one - other)
    .map(([element, { pixels, columns, rows }]) => ({
      element,
      pixels,
      column: columns / pixels,
      row: rows / pixels,
    }));
}

/** The numbered tag of an element in an image. */
export interface ElementTag {
  readonly tag: number;
  readonly element: number;
  readonly share: number;
  /** Position in the full-size image at which the element is visible. */
  readonly at: readonly [x: number, y: number];
  readonly focus: boolean;
}

/** Minimum size of an element that gets a tag, as a fraction of all pixels and as a number of pixels. */
export interface TagThreshold {
  readonly part: number;
  readonly pixels: number;
}

/** Chooses the elements that get a tag: first those in focus, then the largest ones. */
export function chooseTags(
  image: PickImage,
  visible: readonly VisibleElement[],
  focus: ReadonlySet<number>,
  { labels, max_labels = LOOK_LIMITS.defaultLabels }: Pick<LookShot, 'labels' | 'max_labels'>,
  threshold: TagThreshold,
): readonly ElementTag[] {
  if (labels === false) return [];
  const size = image.width * image.height;
  const least = Math.max(threshold.pixels, Math.round(size * threshold.part));
  const chosen = visible
    .filter(({ element, pixels }) => focus.has(element) || pixels >= least)
    .sort(
      (one, other) =>
        Number(focus.has(other.element)) - Number(focus.has(one.element)) || other.pixels - one.pixels,
    )
    .slice(0, Math.min(LOOK_LIMITS.maxLabels, Math.max(1, max_labels)));
  const anchors = anchorsOf(image, chosen);
  return chosen.map(({ element, pixels }, index) => ({
    tag: index + 1,
    element,
    focus: focus.has(element),
    share: roundTo((pixels / size) * 100, 2),
    at: anchors.get(element) ?? [0, 0],
  }));
}

/**
 * Penalty for pixels at which the tag would cover a text. They are used only if the element has no others.
 */
const COVERING = 1e9;

/**
 * Returns the anchor of each element: its own pixel that is nearest to its centre. The centre itself may lie
 * in a gap.
 */
function anchorsOf(
  { width, height, elements, upwards, covering }: PickImage,
  tagged: readonly VisibleElement[],
): ReadonlyMap<number, ElementTag['at']> {
  const nearest = new Map(
    tagged.map(({ element, column, row }) => [
      element,
      { column, row, distance: Number.POSITIVE_INFINITY, at: [0, 0] as ElementTag['at'] },
    ]),
  );
  for (let line = 0; line < height; line += 1) {
    const row = upwards ? height - 1 - line : line;
    for (let column = 0; column < width; column += 1) {
      const anchor = nearest.get(elements[line * width + column] ?? -1);
      if (!anchor) continue;
      const penalty = covering?.[row * width + column] ? COVERING : 0;
      const distance = (column - anchor.column) ** 2 + (row - anchor.row) ** 2 + penalty;
      if (distance >= anchor.distance) continue;
      anchor.distance = distance;
      anchor.at = [Math.round((column + 0.5) / PICK_SCALE), Math.round((row + 0.5) / PICK_SCALE)];
    }
  }
  return new Map([...nearest].map(([element, { at }]) => [element, at]));
}

/** Returns a note about visible elements without a tag, unless the agent asked for no tags. */
export function untaggedNote(
  visible: number,
  tagged: number,
  { labels }: Pick<LookShot, 'labels'>,
): readonly string[] {
  if (labels === false || visible <= tagged) return [];
  return [`${visible - tagged} smaller visible elements carry no tag`];
}
