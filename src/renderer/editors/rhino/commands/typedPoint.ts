import { MathUtils } from 'three';
import type { RhinoPoint, RhinoSnapKind } from '../../../../shared/cad/rhino/document';
import { lengthIn, numberIn } from '../../../kit/text/typedNumber';
import type { CPlane, RhinoRunnerState } from '../editorTypes';
import { rhinoOsnapKinds } from '../snaps/osnapKinds';
import { cplaneCoordinates, cplaneOffset, distanceBetween, vector } from './cplane';

/** Text that the user entered while a command asked for a point. */
export type TypedPoint =
  | { readonly kind: 'point'; readonly point: RhinoPoint }
  | { readonly kind: 'snap'; readonly snap: RhinoSnapKind }
  /** A distance or an angle constrains the next point. */
  | { readonly kind: 'distance'; readonly distance: number }
  | { readonly kind: 'angle'; readonly angle: number };

/** Object snaps, by kind and by the label of their button. */
const SNAPS: ReadonlyMap<string, RhinoSnapKind> = new Map(
  rhinoOsnapKinds.flatMap(({ kind, label }) => [[kind, kind] as const, [label.toLowerCase(), kind] as const]),
);

const NUMBER = String.raw`([+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?)`;
const ANGLE = new RegExp(String.raw`^<\s*${NUMBER}$`);
const POLAR = new RegExp(String.raw`^${NUMBER}\s*<\s*${NUMBER}$`);
const COORDINATES = new RegExp(String.raw`^${NUMBER}\s*,\s*${NUMBER}(?:\s*,\s*${NUMBER})?$`);
const RELATIVE = /^(?:@|r(?=[\d.+\-<\s]))/;
const WORLD = /^w(?=[\d.+\-\s])/;

/**
 * Reads a length in the model's unit, which is given in metres. Plain numbers are in this unit already, and
 * texts such as 10'6" and 350cm are converted.
 */
export function rhinoLengthIn(typed: string, unit: number | undefined): number | null {
  const number = numberIn(typed);
  if (number !== null || !unit || !/['"a-z]/i.test(typed)) return number;
  const metres = lengthIn(typed);
  return metres === null ? null : metres / unit;
}

/** Parses typed text. Returns null if it is not valid. Relative coordinates start at `last`. */
export function parseRhinoPoint(
  text: string,
  last: RhinoPoint | null,
  plane: CPlane,
  unit: number | undefined,
): TypedPoint | null {
  const typed = text.trim().toLowerCase();
  const snap = SNAPS.get(typed);
  if (snap) return { kind: 'snap', snap };
  const angle = ANGLE.exec(typed);
  if (angle) return { kind: 'angle', angle: Number(angle[1]) };
  // A comma separates coordinates, so text with a comma is never a distance.
  const distance = typed.includes(',') ? null : rhinoLengthIn(typed, unit);
  if (distance !== null) return { kind: 'distance', distance };

  const isRelative = RELATIVE.test(typed);
  const isWorld = !isRelative && WORLD.test(typed);
  if (isRelative && !last) return null;
  const entry = isRelative || isWorld ? typed.slice(1).trim() : typed;
  const polar = POLAR.exec(entry);
  if (polar) {
    const distance = Number(polar[1]);
    const turn = MathUtils.degToRad(Number(polar[2]));
    const u = Math.cos(turn) * distance;
    const v = Math.sin(turn) * distance;
    return { kind: 'point', point: cplaneOffset(last ?? plane.origin, plane, u, v) };
  }
  // "w0" is the origin of the model, and "@0" the last point. A plain zero has already been read as a distance.
  const coordinates = COORDINATES.exec(entry === '0' ? '0,0' : entry);
  if (!coordinates) return null;
  const x = Number(coordinates[1]);
  const y = Number(coordinates[2]);
  const z = Number(coordinates[3] ?? 0);
  if (isWorld) return { kind: 'point', point: [x, y, z] };
  const from = isRelative && last ? last : plane.origin;
  return { kind: 'point', point: cplaneOffset(from, plane, x, y, z) };
}

/** Returns the projection of a point onto the nearer axis of a construction plane through `base`. */
export function onNearerAxis(base: RhinoPoint, point: RhinoPoint, plane: CPlane): RhinoPoint {
  const { u, v } = cplaneCoordinates(base, point, plane);
  return Math.abs(u) >= Math.abs(v) ? cplaneOffset(base, plane, u, 0) : cplaneOffset(base, plane, 0, v);
}

/** Moves a point so that it has the typed distance and angle from the base, or the typed side of a rectangle. */
export function constrainPoint(
  base: RhinoPoint,
  point: RhinoPoint,
  plane: CPlane,
  { distance, angle, side }: Pick<RhinoRunnerState, 'distance' | 'angle' | 'side'>,
): RhinoPoint {
  if (angle !== undefined) {
    const turn = MathUtils.degToRad(angle);
    const ray = vector(cplaneOffset([0, 0, 0], plane, Math.cos(turn), Math.sin(turn)));
    const length = distance ?? vector(point).sub(vector(base)).dot(ray);
    return vector(base).addScaledVector(ray, length).toArray();
  }
  if (side !== undefined) {
    const { u, v } = cplaneCoordinates(base, point, plane);
    return cplaneOffset(base, plane, u < 0 ? -side : side, v);
  }
  if (distance === undefined) return point;
  const scale = distance / (distanceBetween(base, point) || 1);
  return vector(base).lerp(vector(point), scale).toArray();
}
