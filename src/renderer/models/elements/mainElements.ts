import { Box3, Vector3 } from 'three';

/** Largest share of the elements that may lie far from the rest. With more, they are a part of the model. */
const MAX_DISTANT_SHARE = 0.1;

/** Smallest gap between the model and a distant element, in diagonals of the model. */
const MIN_GAP = 8;

interface Placed {
  readonly box: Box3;
}

/** Returns the box around the main part of a model, or null if nothing is visible. */
export function mainBoxOf(elements: readonly (Placed & { readonly visible: boolean })[]): Box3 | null {
  const { box } = mainElements(elements.filter(({ visible }) => visible));
  return box.isEmpty() ? null : box;
}

export interface MainElements<Element> {
  /** Box around all elements except the distant ones. Empty if there are none. */
  readonly box: Box3;
  /** The few elements that lie far from all others. A view that includes them would show the rest as a dot. */
  readonly distant: readonly Element[];
}

/** Separates the main part of a model from elements that somebody has left far away. */
export function mainElements<Element extends Placed>(elements: readonly Element[]): MainElements<Element> {
  const placed = elements.filter(({ box }) => !box.isEmpty());
  const middle = medianCentre(placed);
  const distances = placed.map(({ box }) => box.distanceToPoint(middle));
  const nearby = quantile(distances, 1 - MAX_DISTANT_SHARE);
  const box = new Box3();
  const others: { readonly element: Element; readonly distance: number }[] = [];
  for (const [index, element] of placed.entries()) {
    const distance = distances[index] as number;
    if (distance <= nearby) box.union(element.box);
    else others.push({ element, distance });
  }
  others.sort((one, other) => one.distance - other.distance);
  for (const [index, { element }] of others.entries()) {
    if (gapBetween(box, element.box) > MIN_GAP * diagonalOf(box)) {
      return { box, distant: others.slice(index).map((other) => other.element) };
    }
    box.union(element.box);
  }
  return { box, distant: [] };
}

/** Returns a point among most of the elements, which a few distant ones don't move. */
function medianCentre(elements: readonly Placed[]): Vector3 {
  const median = (axis: 'x' | 'y' | 'z') =>
    quantile(
      elements.map(({ box }) => (box.min[axis] + box.max[axis]) / 2),
      0.5,
    );
  return new Vector3(median('x'), median('y'), median('z'));
}

/** Returns the smallest value that is not less than this share of all values. */
const quantile = (values: readonly number[], share: number): number =>
  Float64Array.from(values).sort()[Math.max(0, Math.ceil(values.length * share) - 1)] ?? 0;

const size = new Vector3();
const diagonalOf = (box: Box3): number => box.getSize(size).length();

function gapBetween(one: Box3, other: Box3): number {
  const gap = (axis: 'x' | 'y' | 'z') =>
    Math.max(0, other.min[axis] - one.max[axis], one.min[axis] - other.max[axis]);
  return Math.hypot(gap('x'), gap('y'), gap('z'));
}
