import {
  IFCBUILDING,
  IFCGEOMETRICREPRESENTATIONCONTEXT,
  IFCMAPCONVERSION,
  IFCSITE,
  type IfcAPI,
} from 'web-ifc';
import { type IfcLines, numberOf, refsOf } from './IfcLines';

const DEGREES = 180 / Math.PI;
/** Largest difference in degrees between angles that programs write for the same direction. */
const SAME_ANGLE = 0.1;

/**
 * Returns the angle in degrees, clockwise from the model's y axis, at which north lies according to the file.
 * Returns 0 if the file doesn't state it.
 */
export function northOf(api: IfcAPI, model: number, lines: IfcLines): number {
  const turn = gridNorthOf(lines) ?? trueNorthOf(lines);
  if (Math.abs(turn) < SAME_ANGLE) return 0;
  // A site can also be turned alone, with a building that is turned back.
  const [placed] = [IFCBUILDING, IFCSITE]
    .flatMap((type) => lines.idsOf(type))
    .flatMap((id) => refsOf(lines.read(id)?.ObjectPlacement));
  const [east = 1, north = 0] = placed === undefined ? [] : api.GetWorldTransformMatrix(model, placed);
  const ownTurn = Math.atan2(north, east) * DEGREES;
  // Most programs that state a turned north have also turned the building by this angle, so that north is
  // already up. They don't agree on the sign.
  const isTurned = Math.abs(Math.abs(ownTurn) - Math.abs(turn)) < SAME_ANGLE;
  return isTurned ? 0 : turn;
}

/** Returns the north of the map on which the file places the model. In IFC, this precedes `TrueNorth`. */
function gridNorthOf(lines: IfcLines): number | undefined {
  const [conversion] = lines.idsOf(IFCMAPCONVERSION).flatMap((id) => lines.read(id) ?? []);
  const east = numberOf(conversion?.XAxisAbscissa);
  const north = numberOf(conversion?.XAxisOrdinate);
  return east === undefined || north === undefined ? undefined : Math.atan2(north, east) * DEGREES;
}

function trueNorthOf(lines: IfcLines): number {
  const [stated] = lines
    .idsOf(IFCGEOMETRICREPRESENTATIONCONTEXT)
    .flatMap((id) => refsOf(lines.read(id)?.TrueNorth));
  const [x = 0, y = 0] = stated === undefined ? [] : directionOf(lines.numbersOf(stated));
  return Math.atan2(x, y) * DEGREES;
}

/** Removes the number of dimensions, which some versions of Revit write in front of a direction. */
function directionOf(numbers: readonly number[]): readonly number[] {
  const [first, ...rest] = numbers;
  return rest.length >= 2 && first === rest.length ? rest : numbers;
}
