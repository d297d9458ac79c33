import type { PlanElement, PlanRing } from '../../../shared/cad/plan';
import { expandArcs } from '../../../shared/geometry/arcs';

/**
 * Returns the lines of a railing in the plan, or nothing for other elements. Archicad's own drawing comes first,
 * because it shows both sides of the railing.
 */
export function railingLines({ type, railing, primitives = [] }: PlanElement): readonly PlanRing[] {
  if (type !== 'Railing') return [];
  const drawn = primitives.flatMap((primitive): readonly PlanRing[] => {
    switch (primitive.k) {
      case 'line':
        return [[primitive.a, primitive.b]];
      case 'pline':
        return [expandArcs(primitive.pts, primitive.arcs, false)];
      case 'poly':
        return primitive.rings.map((ring, at) => [
          ...expandArcs(ring, primitive.arcs?.[at], true),
          ...ring.slice(0, 1),
        ]);
      default:
        return [];
    }
  });
  return drawn.length > 0 || !railing ? drawn : [railing.path];
}
