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

/** Returns the thicknesses of a composite's skins, or the width of the whole wall if it has no composite. */
export function skinsOf(wall: WallBody, composite: Fields | null, details: Fields): readonly number[] {
  const width = wall.left + wall.right;
  const listed = composite?.compositeSkins;
  if (!Array.isArray(listed) || listed.length === 0) return [width];
  const thicknesses = listed.map((entry) => numberOf(recordOf(recordOf(entry).compositeSkin).thickness));
  const total = thicknesses.reduce((sum, thickness) => sum + thickness, 0) || 1;
  // The first skin is on the outside, which is the left side unless the wall is flipped.
  const ordered = details.flipped === true ? thicknesses.toReversed() : thicknesses;
  return ordered.map((thickness) => (thickness * width) / total);
}
