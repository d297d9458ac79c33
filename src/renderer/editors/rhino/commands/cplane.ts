import { MathUtils, Matrix4, Vector3 } from 'three';
import type { RhinoPoint } from '../../../../shared/cad/rhino/document';
import type { CPlane } from '../editorTypes';

const CIRCLE_SIDES = 48;

export const vector = (point: RhinoPoint): Vector3 => new Vector3(...point);

export const cplaneNormal = ({ x, y }: CPlane): Vector3 => vector(x).cross(vector(y));

/** Returns a point moved along the axes of a construction plane. */
export const cplaneOffset = (from: RhinoPoint, plane: CPlane, u: number, v: number, w = 0): RhinoPoint =>
  vector(from)
    .addScaledVector(vector(plane.x), u)
    .addScaledVector(vector(plane.y), v)
    .addScaledVector(cplaneNormal(plane), w)
    .toArray();

export const distanceBetween = (one: RhinoPoint, other: RhinoPoint): number =>
  vector(one).distanceTo(vector(other));

export const cplaneCircle = (center: RhinoPoint, radius: number, plane: CPlane): readonly RhinoPoint[] =>
  Array.from({ length: CIRCLE_SIDES + 1 }, (_, side) => {
    const angle = (side / CIRCLE_SIDES) * 2 * Math.PI;
    return cplaneOffset(center, plane, Math.cos(angle) * radius, Math.sin(angle) * radius);
  });

/** Returns a point's distances from another one along the axes of a construction plane. */
export function cplaneCoordinates(
  from: RhinoPoint,
  to: RhinoPoint,
  plane: CPlane,
): { readonly u: number; readonly v: number } {
  const across = vector(to).sub(vector(from));
  return { u: across.dot(vector(plane.x)), v: across.dot(vector(plane.y)) };
}

/**
 * Returns the direction from one point to another in a construction plane, in degrees from its x-axis. NaN if
 * they lie at the same place of the plane.
 */
export function cplaneAngle(from: RhinoPoint, to: RhinoPoint, plane: CPlane): number {
  const { u, v } = cplaneCoordinates(from, to, plane);
  return u === 0 && v === 0 ? Number.NaN : MathUtils.radToDeg(Math.atan2(v, u));
}

/** Returns the corners of a rectangle in the plane. The other corner is projected onto the plane. */
export function cplaneRectangle(first: RhinoPoint, other: RhinoPoint, plane: CPlane): readonly RhinoPoint[] {
  const { u, v } = cplaneCoordinates(first, other, plane);
  return [
    first,
    cplaneOffset(first, plane, u, 0),
    cplaneOffset(first, plane, u, v),
    cplaneOffset(first, plane, 0, v),
  ];
}

export const translationBetween = (from: RhinoPoint, to: RhinoPoint): Matrix4 =>
  new Matrix4().makeTranslation(vector(to).sub(vector(from)));
