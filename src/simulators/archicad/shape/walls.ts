import { distance } from '../../geometry/points';
import type { WallBody } from '../../geometry/walls';
import type { Element } from '../Project';
import { type Fields, numberOf, pointOf, recordOf, textOf } from '../values';

export function wallBody({ guid, details }: Element): WallBody | null {
  const a = pointOf(details.begCoordinate);
  const b = pointOf(details.endCoordinate);
  if (!a || !b || distance(a, b) < 1e-6) return null;
  return { id: guid, course: { a, b, angle: numberOf(details.arcAngle) }, ...wallFaces(details) };
}

function wallFaces(details: Fields): { readonly left: number; readonly right: number } {
  const width = Math.max(numberOf(details.begThickness), numberOf(details.endThickness));
  const side = textOf(details.referenceLineLocation, 'Center').replace(/^Core/, '');
  if (side !== 'Outside' && side !== 'Inside') return { left: width / 2, right: width / 2 };
  const offset = numberOf(details.offset);
  return (side === 'Outside') === (details.flipped === true)
    ? { left: width - offset, right: offset }
    : { left: offset, right: width - offset };
}

/** The thicknesses of a composite, or the whole width as one. */
export function skinsOf(wall: WallBody, composite: Fields | null, details: Fields): readonly number[] {
  const width = wall.left + wall.right;
  const listed = composite?.compositeSkins;
  if (!Array.isArray(listed) || listed.length === 0) return [width];
  const thicknesses = listed.map((entry) => numberOf(recordOf(recordOf(entry).compositeSkin).thickness));
  const total = thicknesses.reduce((sum, thickness) => sum + thickness, 0) || 1;
  // The first skin is that of the outside, which lies to the left unless the wall is flipped.
  const ordered = details.flipped === true ? thicknesses.toReversed() : thicknesses;
  return ordered.map((thickness) => (thickness * width) / total);
}
