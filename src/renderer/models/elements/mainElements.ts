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
export function mainElements<Element extends Placed>(elements: Iterable<Element>): MainElements<Element> {
  const placed = [...elements].filter(({ box }) => !box.isEmpty());
  const middle = medianCentre(placed);
  const nearestFirst = placed
    .map((element) => ({ element, distance: element.box.distanceToPoint(middle) }))
    .sort((one, other) => one.distance - other.distance)
    .map(({ element }) => element);
  const certain = Math.ceil(nearestFirst.length * (1 - MAX_DISTANT_SHARE));
  const box = new Box3();
  for (const [index, element] of nearestFirst.entries()) {
    if (index >= certain && gapBetween(box, element.box) > MIN_GAP * diagonalOf(box)) {
      return { box, distant: nearestFirst.slice(index) };
    }
    box.union(element.box);
  }
  return { box, distant: [] };
}

/** Returns a point among most of the elements, which a few distant ones don't move. */
function medianCentre(elements: readonly Placed[]): Vector3 {
  const centres = elements.map(({ box }) => box.getCenter(new Vector3()));
  const median = (axis: 'x' | 'y' | 'z') =>
    Float64Array.from(centres, (centre) => centre[axis]).sort()[Math.floor(centres.length / 2)];
  return new Vector3(median('x'), median('y'), median('z'));
}

const diagonalOf = (box: Box3): number => box.getSize(new Vector3()).length();

function gapBetween(one: Box3, other: Box3): number {
  const gap = (axis: 'x' | 'y' | 'z') =>
    Math.max(0, other.min[axis] - one.max[axis], one.min[axis] - other.max[axis]);
  return Math.hypot(gap('x'), gap('y'), gap('z'));
}
