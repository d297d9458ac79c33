import { roundTo } from '../../../shared/geometry/roundTo';
import { LOOK_LIMITS, type LookShot } from '../../../shared/records/look';

/** Elements are found on a smaller picture, which is enough to tell them apart. */
export const PICK_SCALE = 0.5;

export const pickSize = (pixels: number): number => Math.max(1, Math.round(pixels * PICK_SCALE));

/** Which element each pixel shows. */
export interface PickImage {
  readonly width: number;
  readonly height: number;
  /** Row by row, the place of the element in the caller's list; -1 where there is none. */
  readonly elements: Int32Array;
  /** The lowest row comes first, as graphics cards hand it over. */
  readonly upwards?: boolean;
  /** Row by row from the top, 1 where a number would cover a text. */
  readonly covering?: Uint8Array;
}

export function coversText({ width, covering }: PickImage, [x, y]: ElementTag['at']): boolean {
  return covering?.[Math.floor(y * PICK_SCALE) * width + Math.floor(x * PICK_SCALE)] === 1;
}

export interface VisibleElement {
  readonly element: number;
  readonly pixels: number;
  /** The middle of its pixels, counted from the top left. */
  readonly column: number;
  readonly row: number;
}

/** In the order of the caller's list. */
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

/** The number of an element on a picture. */
export interface ElementTag {
  readonly tag: number;
  readonly element: number;
  readonly share: number;
  /** A pixel of the full picture that shows the element. */
  readonly at: readonly [x: number, y: number];
  readonly focus: boolean;
}

/** How small an element may be to get a number: this part of all pixels, and so many pixels at least. */
export interface TagThreshold {
  readonly part: number;
  readonly pixels: number;
}

/** Chooses the elements that get a number: those in focus first, then the largest. */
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
  return chosen.map(({ element, pixels }, place) => ({
    tag: place + 1,
    element,
    focus: focus.has(element),
    share: roundTo((pixels / size) * 100, 2),
    at: anchors.get(element) ?? [0, 0],
  }));
}

/** Of its own pixels, one on which a number covers a text is taken only when there is no other. */
const COVERING = 1e9;

/** For each element its own pixel nearest to its middle, which may lie in a gap. */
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

/** Tells the agent of elements without a number, unless it wanted none. */
export function untaggedNote(
  visible: number,
  tagged: number,
  { labels }: Pick<LookShot, 'labels'>,
): readonly string[] {
  if (labels === false || visible <= tagged) return [];
  return [`${visible - tagged} smaller visible elements carry no tag`];
}
