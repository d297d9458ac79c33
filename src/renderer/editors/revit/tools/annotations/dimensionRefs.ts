import type { PlanElement, PlanPoint, WallBlock } from '../../../../../shared/cad/plan';
import { segmentNormal } from '../../../../../shared/geometry/arcs';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { lineVector, type PlanLine, parallelLine } from '../LineDraft';

/** A line of an element to which a dimension can measure. */
export interface DimensionRef {
  readonly element: string;
  /** Null for grids, which consist of a single line. */
  readonly face: 'exterior' | 'interior' | 'start' | 'end' | 'center' | null;
  readonly line: PlanLine;
  /** Direction of the line, as a unit vector. */
  readonly direction: PlanPoint;
  readonly label: string;
}

const MIN_LENGTH = 1e-6;
/** Minimum distance in metres by which the centre line of an opening extends to each side. */
const MIN_REACH = 0.05;

/** Returns the references of an element. For an opening, `host` is its wall. */
export function revitDimensionRefs(
  element: PlanElement,
  host: PlanElement | undefined,
): readonly DimensionRef[] {
  const { guid, wall, type, symbol, label, opening, box } = element;
  const reference = (face: DimensionRef['face'], line: PlanLine, name: string): DimensionRef => ({
    element: guid,
    face,
    line,
    direction: lineVector(line),
    label: name,
  });
  if (isStraight(wall)) {
    const { exterior, interior, start, end } = facesOf(wall);
    return [
      reference('exterior', exterior, 'Wall: Exterior face'),
      reference('interior', interior, 'Wall: Interior face'),
      reference('start', start, 'Wall: Start face'),
      reference('end', end, 'Wall: End face'),
    ];
  }
  if (type === 'Grid') {
    const points = symbol?.[0]?.points ?? [];
    const a = points[0];
    const b = points.at(-1);
    const isLine = a && b && pointDistance(a, b) > MIN_LENGTH;
    return isLine ? [reference(null, [a, b], `Grid ${label?.text ?? ''}`.trim())] : [];
  }
  if (!opening || !box || !isStraight(host?.wall)) return [];
  const { a, b, width } = host.wall;
  const middle = { x: (box.xMin + box.xMax) / 2, y: (box.yMin + box.yMax) / 2 };
  const across = segmentNormal(a, b);
  const reach = Math.max(width / 2, MIN_REACH);
  const at = (aside: number) => ({ x: middle.x + across.x * aside, y: middle.y + across.y * aside });
  const kind = opening.kind === 'window' ? 'Window' : 'Door';
  return [reference('center', [at(-reach), at(reach)], `${kind}: Center`)];
}

const isStraight = (wall: WallBlock | undefined): wall is WallBlock =>
  wall !== undefined && !wall.arc && pointDistance(wall.a, wall.b) >= MIN_LENGTH;

function facesOf({ a, b, width, left = width / 2, right = width / 2, orientation, flipped }: WallBlock) {
  const { x, y } = segmentNormal(a, b);
  const isLeftOutside = orientation ? orientation.x * x + orientation.y * y >= 0 : !flipped;
  const leftFace = parallelLine([a, b], left);
  const rightFace = parallelLine([a, b], -right);
  return {
    exterior: isLeftOutside ? leftFace : rightFace,
    interior: isLeftOutside ? rightFace : leftFace,
    start: [rightFace[0], leftFace[0]] as const,
    end: [rightFace[1], leftFace[1]] as const,
  };
}

/** Position and values of a dimension. */
export interface DimensionCourse {
  readonly line: PlanLine;
  /** Points where the witness lines meet the dimension line, in the order of the references. */
  readonly feet: readonly PlanPoint[];
  /** Measured lengths in metres, with the position of each text. */
  readonly values: readonly { readonly metres: number; readonly at: PlanPoint }[];
}

const middleOf = ([a, b]: PlanLine): PlanPoint => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
const along = (direction: PlanPoint, { x, y }: PlanPoint): number => direction.x * x + direction.y * y;

/**
 * Returns the dimension through a point, or null for fewer than two references. Linear dimensions are aligned
 * to the x or y axis of the plan.
 */
export function dimensionThrough(
  references: readonly DimensionRef[],
  point: PlanPoint,
  isLinear: boolean,
): DimensionCourse | null {
  const [first] = references;
  if (!first || references.length < 2) return null;
  const direction = measuringDirection(first.direction, isLinear);
  const feet = references.map(({ line }) => {
    const far = along(direction, middleOf(line)) - along(direction, point);
    return { x: point.x + direction.x * far, y: point.y + direction.y * far };
  });
  const sorted = feet.toSorted((a, b) => along(direction, a) - along(direction, b));
  const values = sorted.slice(1).map((foot, at) => {
    const before = sorted[at] ?? foot;
    return { metres: pointDistance(before, foot), at: middleOf([before, foot]) };
  });
  return { line: [sorted[0] ?? point, sorted.at(-1) ?? point], feet, values };
}

/** Returns the point of a reference where its witness line starts. */
export function nearestOn(
  { line: [a, b], direction }: Pick<DimensionRef, 'line' | 'direction'>,
  point: PlanPoint,
): PlanPoint {
  const far = Math.min(pointDistance(a, b), Math.max(0, along(direction, point) - along(direction, a)));
  return { x: a.x + direction.x * far, y: a.y + direction.y * far };
}

/** Returns the direction in which a dimension measures, perpendicular to the references. */
function measuringDirection({ x, y }: PlanPoint, isLinear: boolean): PlanPoint {
  const direction = { x: -y, y: x };
  if (!isLinear) return direction;
  const sign = (value: number) => (value < 0 ? -1 : 1);
  return Math.abs(direction.x) >= Math.abs(direction.y)
    ? { x: sign(direction.x), y: 0 }
    : { x: 0, y: sign(direction.y) };
}
