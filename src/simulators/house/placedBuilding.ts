import { isRecord } from '../../shared/isRecord';
import { type Point, plus, turned } from '../geometry/points';
import { house } from './house';
import { largeBuilding } from './largeBuilding';
import type { House, HousePart } from './records';

/** Position of a building in survey coordinates. */
export interface Placement extends Point {
  /** Angle in radians by which the building is turned counter-clockwise. */
  readonly angle: number;
}

export interface BuildingOptions {
  /** Approximate number of elements. If given, a large regular building is created instead of the house. */
  readonly elements?: number;
  /** Where the building stands. By default, it is near the origin and parallel to the axes. */
  readonly placement?: Placement;
}

/** Returns the building that the options describe, or undefined for the house as it is. */
export function buildingFor({ elements, placement }: BuildingOptions): House | undefined {
  const building = elements === undefined ? undefined : largeBuilding(elements);
  return placement ? placedBuilding(building ?? house, placement) : building;
}

/** Returns where a point of a building is if that building is placed there. */
export const placedPoint = (point: Point, placement: Placement): Point =>
  plus(placement, turned(point, placement.angle));

export const placedBuilding = (building: House, placement: Placement): House => ({
  ...building,
  parts: building.parts.map((part) => placedPart(part, placement)),
});

function placedPart(part: HousePart, placement: Placement): HousePart {
  const { angle } = placement;
  const placed = withPlacedPoints(part, placement) as HousePart;
  switch (placed.kind) {
    case 'object':
    case 'lamp':
      return { ...placed, angle: placed.angle + angle };
    case 'arc':
      return { ...placed, from: placed.from + angle, to: placed.to + angle };
    case 'dimension':
      // A direction is turned, but not moved.
      return part.kind === 'dimension' ? { ...placed, way: turned(part.way, angle) } : placed;
    default:
      return placed;
  }
}

/** Returns a copy of a value in which all points are placed. Records with a `z` are sizes. */
function withPlacedPoints(value: unknown, placement: Placement): unknown {
  if (Array.isArray(value)) return value.map((item) => withPlacedPoints(item, placement));
  if (!isRecord(value)) return value;
  const { x, y } = value;
  if (typeof x === 'number' && typeof y === 'number') {
    return 'z' in value ? value : placedPoint({ x, y }, placement);
  }
  return Object.fromEntries(
    Object.entries(value).map(([name, field]) => [name, withPlacedPoints(field, placement)]),
  );
}
