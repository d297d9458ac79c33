import { leftOf, middle, minus, type Point, plus, type Ring, unit } from '../geometry/points';
import type { Document } from './Document';
import type { DimensionReference, Element, Shape } from './elements';
import { placeOf, pointInWall } from './shapes';

/** A line of an element, given by its midpoint and direction. */
export interface ReferenceLine {
  readonly at: Point;
  readonly way: Point;
}

/** Returns the line that a dimension refers to, or null if the element has no such line. */
export function referenceLine(
  document: Document,
  { element: id, face }: DimensionReference,
): ReferenceLine | null {
  const element = document.elements.get(id);
  return element ? lineOf(document, element, face) : null;
}

function lineOf(
  document: Document,
  element: Element,
  face: DimensionReference['face'],
): ReferenceLine | null {
  const { shape } = element;
  const place = placeOf(document, element);
  if (place && shape.kind === 'opening' && face === 'center') {
    const at = pointInWall(place, shape.along, 0);
    return { at, way: minus(pointInWall(place, shape.along, 1), at) };
  }
  if (shape.kind !== 'grid' && shape.kind !== 'wall') return null;
  const { a, b } = shape;
  const way = unit(minus(b, a));
  if (shape.kind === 'grid') return face === null ? { at: middle(a, b), way } : null;
  const { angle, left, right, flipped } = shape;
  if (angle !== 0) return null;
  const side = leftOf(way);
  switch (face) {
    case 'start':
    case 'end':
      return { at: plus(face === 'start' ? a : b, side, (left - right) / 2), way: side };
    case 'exterior':
    case 'interior':
      return { at: plus(middle(a, b), side, (face === 'exterior') === flipped ? -right : left), way };
    default:
      return null;
  }
}

/** Returns the current positions of the references between which a dimension measures. */
export const measuredPoints = (
  document: Document,
  { points, references }: Extract<Shape, { kind: 'dimension' }>,
): Ring => references?.flatMap((reference) => referenceLine(document, reference)?.at ?? []) ?? points;
