import type { PlanBox, PlanPath, PlanPoint, PlanRing } from '../../../shared/cad/plan';
import { roundTo } from '../../../shared/geometry/roundTo';
import { fieldsOf, itemsOf, numberOr } from '../../../shared/read';

export type Fields = Readonly<Record<string, unknown>>;

/** The first that says something: sizes that Revit doesn't know come as 0. */
export const sizeOf = (...values: readonly unknown[]): number | undefined =>
  values.find((value): value is number => numberOr(value, 0) !== 0);

/** To tenths of a millimetre. */
export const rounded = (metres: number): number => roundTo(metres, 4);

export const roundedPoint = (x: number, y: number): PlanPoint => ({ x: rounded(x), y: rounded(y) });

export function pointOf(value: unknown): PlanPoint | undefined {
  if (!Array.isArray(value)) return undefined;
  const [x, y] = value;
  return typeof x === 'number' && typeof y === 'number' ? roundedPoint(x, y) : undefined;
}

/** Undefined for a point without one. */
export const heightOf = (point: unknown): number | undefined => numberOr(itemsOf(point)[2], undefined);

/** Without lists in between: a large plan has a million of these points. */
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

/** An outline and what is cut out of it; nothing without an outline. */
export function areaOf({ outline, holes }: Fields): readonly PlanRing[] {
  const outer = ringOf(outline);
  return outer.length < 3 ? [] : [outer, ...loopsOf(holes)];
}

/** Undefined without any, so that the field is left out. */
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

/** Closed by its first point, as Revit's own outlines are. */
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
