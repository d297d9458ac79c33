import type { PlanBox, PlanPath, PlanPoint, PlanRing } from '../../../shared/cad/plan';
import { roundTo } from '../../../shared/geometry/roundTo';
import { fieldsOf, itemsOf, numberOr } from '../../../shared/read';

export type Fields = Readonly<Record<string, unknown>>;

/** Returns the first known size. Revit sends 0 for unknown ones. */
export const sizeOf = (...values: readonly unknown[]): number | undefined =>
  values.find((value): value is number => numberOr(value, 0) !== 0);

/** Rounds to tenths of a millimetre. */
export const rounded = (metres: number): number => roundTo(metres, 4);

export const roundedPoint = (x: number, y: number): PlanPoint => ({ x: rounded(x), y: rounded(y) });

export function pointOf(value: unknown): PlanPoint | undefined {
  if (!Array.isArray(value)) return undefined;
  const [x, y] = value;
  return typeof x === 'number' && typeof y === 'number' ? roundedPoint(x, y) : undefined;
}

/** Returns undefined for a point without a height. */
export const heightOf = (point: unknown): number | undefined => numberOr(itemsOf(point)[2], undefined);

/**
 * Converts a list of points. A loop avoids intermediate arrays, because a large plan has a million of these
 * points.
 */
export function ringOf(value: unknown): PlanRing {
  const ring: PlanPoint[] = [];
  for (const each of itemsOf(value)) {
    const point = pointOf(each);
    if (point) ring.push(point);
  }
  return ring;
}

const ringsOf = (value: unknown, fewest: number): readonly PlanRing[] =>
  itemsOf(value)
    .map(ringOf)
    .filter(({ length }) => length >= fewest);

export const loopsOf = (value: unknown): readonly PlanRing[] => ringsOf(value, 3);

/** Returns an outline followed by its holes, or an empty list without an outline. */
export function areaOf({ outline, holes }: Fields): readonly PlanRing[] {
  const outer = ringOf(outline);
  return outer.length < 3 ? [] : [outer, ...loopsOf(holes)];
}

/** Returns undefined if there are no curves, so that the field is left out. */
export function curvesOf(value: unknown): readonly PlanPath[] | undefined {
  const curves = ringsOf(value, 2);
  return curves.length > 0 ? curves.map((points) => ({ points })) : undefined;
}

export function boxOf(value: unknown): PlanBox | undefined {
  const { min, max } = fieldsOf(value);
  const corner = (point: unknown) => {
    const [x, y, z] = itemsOf(point);
    return [x, y, z].map((each) => rounded(numberOr(each, 0)));
  };
  if (itemsOf(min).length < 3 || itemsOf(max).length < 3) return undefined;
  const [xMin = 0, yMin = 0, zMin = 0] = corner(min);
  const [xMax = 0, yMax = 0, zMax = 0] = corner(max);
  return { xMin, yMin, zMin, xMax, yMax, zMax };
}

/** Returns the outline of a box. Its last point repeats the first, as in Revit's own outlines. */
export const boxRing = ({ xMin, yMin, xMax, yMax }: PlanBox): PlanRing => [
  { x: xMin, y: yMin },
  { x: xMax, y: yMin },
  { x: xMax, y: yMax },
  { x: xMin, y: yMax },
  { x: xMin, y: yMin },
];

export const boxCentre = ({ xMin, yMin, xMax, yMax }: PlanBox): PlanPoint =>
  roundedPoint((xMin + xMax) / 2, (yMin + yMax) / 2);

export const boxSize = ({ xMin, yMin, zMin, xMax, yMax, zMax }: PlanBox) => ({
  x: rounded(xMax - xMin),
  y: rounded(yMax - yMin),
  z: rounded(zMax - zMin),
});

export const radiansOf = (degrees: unknown): number => (numberOr(degrees, 0) * Math.PI) / 180;
