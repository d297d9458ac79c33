import { IFCGEOMETRICREPRESENTATIONCONTEXT, IFCSITE, type IfcAPI } from 'web-ifc';
import { type IfcLines, refsOf } from './IfcLines';

const DEGREES = 180 / Math.PI;
/** Largest difference in degrees between angles that programs write for the same direction. */
const SAME_ANGLE = 0.1;

/**
 * Returns the angle in degrees, clockwise from the model's y axis, at which north lies according to the file.
 * Returns 0 if the file doesn't state it.
 */
export function northOf(api: IfcAPI, model: number, lines: IfcLines): number {
  const [stated] = lines
    .idsOf(IFCGEOMETRICREPRESENTATIONCONTEXT)
    .flatMap((id) => refsOf(lines.read(id)?.TrueNorth));
  const [x = 0, y = 0] = stated === undefined ? [] : directionOf(lines.numbersOf(stated));
  const turn = Math.atan2(x, y) * DEGREES;
  if (Math.abs(turn) < SAME_ANGLE) return 0;
  const [site] = lines.idsOf(IFCSITE).flatMap((id) => refsOf(lines.read(id)?.ObjectPlacement));
  const [east = 1, north = 0] = site === undefined ? [] : api.GetWorldTransformMatrix(model, site);
  const siteTurn = Math.atan2(north, east) * DEGREES;
  // Most programs that state a turned north have also turned the site by this angle, so that north is already
  // up. They don't agree on the sign.
  const isTurned = Math.abs(Math.abs(siteTurn) - Math.abs(turn)) < SAME_ANGLE;
  return isTurned ? 0 : turn;
}

/** Removes the number of dimensions, which some versions of Revit write in front of a direction. */
function directionOf(numbers: readonly number[]): readonly number[] {
  const [first, ...rest] = numbers;
  return rest.length >= 2 && first === rest.length ? rest : numbers;
}
