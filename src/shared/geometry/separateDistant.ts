/** Largest share of the elements that may lie far from the rest. With more, they are a part of the model. */
const MAX_DISTANT_SHARE = 0.1;

/** Smallest gap between the model and a distant element, in diagonals of the model. */
const MIN_GAP = 8;

interface Point {
  readonly x: number;
  readonly y: number;
  readonly z: number;
}

/** An axis-aligned box. In plans, z is 0. */
interface Box {
  readonly min: Point;
  readonly max: Point;
}

interface Placed {
  readonly box: Box;
}

export interface SeparatedElements<Element> {
  readonly main: readonly Element[];
  /**
   * The few elements that lie far from all others. A view that includes them would show the rest as a dot.
   */
  readonly distant: readonly Element[];
}

/**
 * Separates the main part of a model or plan from elements that somebody has left far away. None of the boxes
 * may be empty.
 */
export function separateDistant<Element extends Placed>(
  elements: readonly Element[],
): SeparatedElements<Element> {
  if (areSpreadOut(elements)) return { main: elements, distant: [] };
  const middle = medianCentre(elements);
  const distances = elements.map(({ box }) => gapBetween(box, { min: middle, max: middle }));
  const nearby = quantile(distances, 1 - MAX_DISTANT_SHARE);
  const main: Element[] = [];
  const others: { readonly element: Element; readonly distance: number }[] = [];
  for (const [index, element] of elements.entries()) {
    const distance = distances[index] as number;
    if (distance <= nearby) main.push(element);
    else others.push({ element, distance });
  }
  others.sort((one, other) => one.distance - other.distance);
  // The middle lies among the main elements, so it doesn't enlarge their box.
  let around = main.reduce<Box>((all, { box }) => joined(all, box), { min: middle, max: middle });
  for (const [index, { element }] of others.entries()) {
    if (gapBetween(around, element.box) > MIN_GAP * diagonalOf(around)) {
      return { main, distant: others.slice(index).map((other) => other.element) };
    }
    around = joined(around, element.box);
    main.push(element);
  }
  return { main, distant: [] };
}

/**
 * Whether the elements are spread so evenly that none can be distant, as in most models. This is much faster
 * than a search for distant elements. If there were any, the main part would be shorter than a quarter of the
 * whole, so two neighbouring quarters would contain nearly all elements.
 */
function areSpreadOut(elements: readonly Placed[]): boolean {
  const whole = elements.reduce<Box | null>((all, { box }) => (all ? joined(all, box) : box), null);
  if (!whole) return true;
  const lengthAlong = (axis: keyof Point) => whole.max[axis] - whole.min[axis];
  const axes = ['x', 'y', 'z'] as const;
  const longest = axes.reduce((best, axis) => (lengthAlong(axis) > lengthAlong(best) ? axis : best));
  if (lengthAlong(longest) === 0) return true;
  const quarters = [0, 0, 0, 0];
  for (const { box } of elements) {
    const place = ((box.min[longest] + box.max[longest]) / 2 - whole.min[longest]) / lengthAlong(longest);
    const quarter = Math.min(3, Math.floor(4 * place));
    quarters[quarter] = (quarters[quarter] ?? 0) + 1;
  }
  const pairs = quarters.slice(1).map((count, index) => count + (quarters[index] ?? 0));
  return Math.max(...pairs) < (1 - MAX_DISTANT_SHARE) * elements.length;
}

/** Returns a point among most of the elements, which a few distant ones don't move. */
function medianCentre(elements: readonly Placed[]): Point {
  const median = (axis: keyof Point) =>
    quantile(
      elements.map(({ box }) => (box.min[axis] + box.max[axis]) / 2),
      0.5,
    );
  return { x: median('x'), y: median('y'), z: median('z') };
}

/** Returns the smallest value that is not less than this share of all values. */
const quantile = (values: readonly number[], share: number): number =>
  new Float64Array(values).sort()[Math.max(0, Math.ceil(values.length * share) - 1)] ?? 0;

const diagonalOf = ({ min, max }: Box): number => Math.hypot(max.x - min.x, max.y - min.y, max.z - min.z);

function gapBetween(one: Box, other: Box): number {
  const gap = (axis: keyof Point) =>
    Math.max(0, other.min[axis] - one.max[axis], one.min[axis] - other.max[axis]);
  return Math.hypot(gap('x'), gap('y'), gap('z'));
}

function joined({ min, max }: Box, other: Box): Box {
  return {
    min: {
      x: Math.min(min.x, other.min.x),
      y: Math.min(min.y, other.min.y),
      z: Math.min(min.z, other.min.z),
    },
    max: {
      x: Math.max(max.x, other.max.x),
      y: Math.max(max.y, other.max.y),
      z: Math.max(max.z, other.max.z),
    },
  };
}
