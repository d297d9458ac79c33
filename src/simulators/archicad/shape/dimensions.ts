import { distance, dot, minus, type Point, plus, unit } from '../../geometry/points';
import type { Element, Project } from '../Project';
import { type Fields, guidOf, numberOf, pointOf, recordOf, recordsOf, ringOf } from '../values';

interface Measured {
  /** Unit vector along the dimension line. */
  readonly way: Point;
  readonly line: Point;
  readonly settings: Fields;
  /** Points in their order along the dimension line. */
  readonly points: readonly {
    readonly witness: Fields;
    readonly at: Point;
    readonly onLine: Point;
    /** Distance from the previous point. */
    readonly value: number;
  }[];
}

/** Returns the point of an element that a dimension refers to, or null if the element has no such point. */
export function anchorOf({ type, details }: Element, { inIndex, nodeId, special }: Fields): Point | null {
  const index = numberOf(inIndex);
  if (numberOf(special) !== 0) return null;
  if (type === 'Wall' || type === 'Line' || type === 'Beam') {
    if (index === 1) return pointOf(details.begCoordinate);
    return index === 2 ? pointOf(details.endCoordinate) : null;
  }
  if (type === 'PolyLine') return ringOf(details.coordinates)[index - 1] ?? null;
  if (type === 'Arc' || type === 'Circle') {
    const center = pointOf(details.origin);
    if (index === 0 && nodeId === 1) return center;
    const angle = index === -2 ? numberOf(details.begAngle) : numberOf(details.endAngle);
    const radius = numberOf(details.radius);
    return center && index < 0
      ? { x: center.x + radius * Math.cos(angle), y: center.y + radius * Math.sin(angle) }
      : null;
  }
  if (type === 'Column' || type === 'Object' || type === 'Lamp')
    return index === 1 ? pointOf(details.origin) : null;
  return null;
}

/**
 * Returns the current measurements of a dimension, whose points follow the elements that they are attached
 * to.
 */
export function measured(project: Project, { details }: Element): Measured {
  const way = unit(pointOf(details.direction) ?? { x: 1, y: 0 });
  const line = pointOf(details.dimensionLinePosition) ?? { x: 0, y: 0 };
  const found = recordsOf(details.witnessPoints).flatMap((witness) => {
    const base = project.elements.get(guidOf(witness.baseElementId) ?? '');
    const at = base ? anchorOf(base, witness) : pointOf(witness.coordinate);
    return at ? [{ witness, at, onLine: plus(line, way, dot(minus(at, line), way)) }] : [];
  });
  const sorted = found.toSorted((a, b) => dot(minus(a.onLine, b.onLine), way));
  const points = sorted.map((point, index) => ({
    ...point,
    value: distance(point.onLine, sorted[index - 1]?.onLine ?? point.onLine),
  }));
  return { way, line, settings: recordOf(details.settings), points };
}
