import { separateDistant } from '../../../shared/geometry/separateDistant';
import { type Bounds, joinedBounds } from '../reader/transforms';

/**
 * Returns the box around a model without objects that were left far away, or null for an empty model. The
 * viewer's origin is the centre of this box. An object at the world's origin of a site model would otherwise
 * move it halfway there, where coordinates are too coarse.
 */
export function mainBounds(all: readonly (Bounds | null)[]): Bounds | null {
  const placed = all.flatMap((bounds) => {
    if (!bounds?.flat().every(Number.isFinite)) return [];
    const [min, max] = bounds.map(([x, y, z]) => ({ x, y, z }));
    return min && max ? [{ bounds, box: { min, max } }] : [];
  });
  return joinedBounds(separateDistant(placed).main.map(({ bounds }) => bounds));
}
