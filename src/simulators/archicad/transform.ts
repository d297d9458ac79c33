import { minus, type Point, plus, turned } from '../geometry/points';
import { type Fields, numberOf, pointOf, recordOf } from './values';

/** A transformation in plan. Angles increase by `turn`. If `isMirrored` is set, they are negated first. */
export interface Transform {
  readonly at: (point: Point) => Point;
  readonly turn: number;
  readonly isMirrored: boolean;
  readonly scale: number;
  readonly lift: number;
}

const identity = { at: (point: Point) => point, turn: 0, isMirrored: false, scale: 1, lift: 0 };

export const moved = (by: Point, lift = 0): Transform => ({
  ...identity,
  at: (point) => plus(point, by),
  lift,
});

export const rotated = (around: Point, turn: number): Transform => ({
  ...identity,
  turn,
  at: (point) => turned(point, turn, around),
});

export const scaled = (around: Point, scale: number): Transform => ({
  ...identity,
  scale,
  at: (point) => plus(around, minus(point, around), scale),
});

export function mirrored(a: Point, b: Point): Transform {
  const axis = Math.atan2(b.y - a.y, b.x - a.x);
  return {
    ...identity,
    turn: 2 * axis,
    isMirrored: true,
    at: (point) => {
      const { x, y } = turned(point, -axis, a);
      return turned({ x, y: 2 * a.y - y }, axis, a);
    },
  };
}

const points = new Set([
  'begCoordinate',
  'midCoordinate',
  'endCoordinate',
  'origin',
  'position',
  'stampPosition',
  'basePoint',
  'coordinate',
  'dimensionLinePosition',
  'point',
]);
const rings = new Set([
  'polygonOutline',
  'polygonCoordinates',
  'coordinates',
  'baseLinePoints',
  'referenceLine',
]);
const angles = new Set(['angle', 'axisRotationAngle', 'stampAngle']);
const nested = new Set(['holes', 'polygonArcs', 'arcs', 'witnessPoints']);
const heights = new Set(['bottomOffset', 'level']);
const lengths = new Set(['radius', 'width', 'depth', 'flightWidth']);

/** Transforms all positions, angles and lengths in the details of an element. */
export function transformed(details: Fields, transform: Transform): Fields {
  const special = { ...arcEnds(details, transform), ...sides(details, transform) };
  return Object.fromEntries(
    Object.entries(details).map(([name, value]) => [name, special[name] ?? changed(name, value, transform)]),
  );
}

/**
 * Returns the fields that change when an element is mirrored: a wall swaps its sides, and a library part is
 * reflected.
 */
function sides({ flipped, libPart, reflected, angle }: Fields, { isMirrored, turn }: Transform): Fields {
  if (!isMirrored) return {};
  return {
    ...(flipped !== undefined && { flipped: flipped !== true }),
    ...(libPart !== undefined && { reflected: reflected !== true, angle: turn + Math.PI - numberOf(angle) }),
  };
}

function changed(name: string, value: unknown, transform: Transform): unknown {
  const { at, turn, isMirrored, scale, lift } = transform;
  const place = (from: unknown) => {
    const point = pointOf(from);
    if (!point) return from;
    const { z } = recordOf(from);
    return { ...recordOf(from), ...at(point), ...(typeof z === 'number' && { z: z + lift }) };
  };
  if (points.has(name)) return place(value);
  if (rings.has(name)) return Array.isArray(value) ? value.map(place) : value;
  if (nested.has(name))
    return Array.isArray(value) ? value.map((entry) => transformed(recordOf(entry), transform)) : value;
  if (name === 'pivotLine' || name === 'style') return transformed(recordOf(value), transform);
  if (name === 'direction') {
    const way = pointOf(value);
    return way ? minus(at(way), at({ x: 0, y: 0 })) : value;
  }
  if (typeof value === 'number') {
    if (name === 'arcAngle') return isMirrored ? -value : value;
    if (angles.has(name)) return isMirrored ? turn - value : value + turn;
    if (heights.has(name)) return value + lift;
    if (lengths.has(name)) return value * scale;
  }
  return value;
}

/** Returns the angles of an arc after a transformation. The angles of its ends turn with it. */
function arcEnds(details: Fields, { turn, isMirrored }: Transform): Fields {
  if (typeof details.begAngle !== 'number' || details.isWhole === true) return {};
  const beg = numberOf(details.begAngle);
  const end = numberOf(details.endAngle);
  if (isMirrored) return { begAngle: turn - end, endAngle: turn - beg, angle: -numberOf(details.angle) };
  return { begAngle: beg + turn, endAngle: end + turn, angle: numberOf(details.angle) };
}
