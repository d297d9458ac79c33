import { type Box3, Vector3 } from 'three';
import { roundTo } from '../../../shared/geometry/roundTo';
import type { Point3 } from '../../../shared/records/look';

/*
 * Conversions between model and scene coordinates.
 * In a model, as the agent knows it, Z points up and Y points north. In the scene, Y points up and Z points
 * south.
 */

export const toScene = ([x, y, z]: Point3): Vector3 => new Vector3(x, z, -y);

/** Returns the number of decimals that describe places in a box in metres: 2 for buildings, more for small parts. */
export function decimalsFor(box: Box3): number {
  const size = box.getSize(new Vector3()).length();
  return size > 0 ? Math.min(6, Math.max(2, 2 - Math.floor(Math.log10(size)))) : 2;
}

export const toModel = ({ x, y, z }: Vector3, decimals = 2): Point3 => [
  roundTo(x, decimals),
  roundTo(-z, decimals),
  roundTo(y, decimals),
];

export function modelBounds(box: Box3): { readonly min: Point3; readonly max: Point3 } {
  const { min, max } = box;
  const decimals = decimalsFor(box);
  return {
    min: toModel(new Vector3(min.x, min.y, max.z), decimals),
    max: toModel(new Vector3(max.x, max.y, min.z), decimals),
  };
}
