import { type Camera, MathUtils, Quaternion, Vector3 } from 'three';

const UP = new Vector3(0, 1, 0);
/** Minimum angle in radians between the view and the vertical, where left and right would be undefined. */
const POLE = 0.01;

/**
 * Turns a camera and its target around a pivot, with positive angles to the left and down. If the camera is
 * the pivot, the user looks around; with a point of the model, the camera orbits that point.
 */
export function turnView(camera: Camera, target: Vector3, pivot: Vector3, left: number, down: number): void {
  const view = target.clone().sub(camera.position);
  const polar = view.angleTo(UP);
  const tilt = MathUtils.clamp(polar + down, POLE, Math.PI - POLE) - polar;
  const right = view.cross(UP).normalize();
  const turn = new Quaternion().setFromAxisAngle(UP, left);
  turn.multiply(new Quaternion().setFromAxisAngle(right, -tilt));
  const centre = pivot.clone();
  for (const point of [camera.position, target]) point.sub(centre).applyQuaternion(turn).add(centre);
  camera.lookAt(target);
}
