import { type Box3, MathUtils, type OrthographicCamera, type PerspectiveCamera, Vector3 } from 'three';
import {
  CAMERA_PRESETS,
  type CameraPresetName,
  type Point3,
  type ShotCamera,
} from '../../../shared/records/look';
import { cornersOf, fitPerspective } from '../../models/scene/fitCamera';
import { toScene } from './axes';

const MARGIN = 1.08;
export const UP = new Vector3(0, 1, 0);
/** Upward direction of an image that looks down. */
export const NORTH = new Vector3(0, 0, -1);

export interface ViewDirection {
  /** Direction from the model to the camera, in scene coordinates. */
  readonly direction: Vector3;
  /** Angle above the horizon, in degrees. */
  readonly elevation: number;
  readonly label: string;
}

export function presetDirection({
  preset = 'iso_se',
  orbit = 0,
  tilt,
}: Pick<ShotCamera, 'orbit' | 'tilt'> & { readonly preset?: CameraPresetName }): ViewDirection {
  const presetAngles = CAMERA_PRESETS[preset];
  const elevation = MathUtils.clamp(tilt ?? presetAngles.elevation, -80, 89);
  const [a, e] = [presetAngles.azimuth + orbit, elevation].map(MathUtils.degToRad) as [number, number];
  const direction: Point3 = [Math.cos(e) * Math.cos(a), Math.cos(e) * Math.sin(a), Math.sin(e)];
  const turns = [
    ...(orbit === 0 ? [] : [`turned ${Math.round(orbit)}°`]),
    ...(tilt === undefined ? [] : [`${Math.round(elevation)}° up`]),
  ];
  return {
    direction: toScene(direction).normalize(),
    elevation,
    label: turns.length > 0 ? `${presetAngles.label} (${turns.join(', ')})` : presetAngles.label,
  };
}

/** Places the camera so that the box fills the image, and then moves it closer by the factor `zoom`. */
export function framePerspective(camera: PerspectiveCamera, box: Box3, direction: Vector3, zoom = 1): void {
  camera.up.copy(Math.abs(direction.y) > 0.97 ? NORTH : UP);
  fitPerspective(camera, box, { direction, zoom });
}

/** Places the camera so that the box fills the image. Returns the size of a pixel in metres. */
export function frameOrthographic(
  camera: OrthographicCamera,
  box: Box3,
  direction: Vector3,
  upHint: Vector3,
  aspect: number,
  pictureHeight: number,
): number {
  const centre = box.getCenter(new Vector3());
  const diagonal = box.getSize(new Vector3()).length();
  const right = upHint.clone().cross(direction).normalize();
  const up = direction.clone().cross(right).normalize();
  let halfWidth = 0;
  let halfHeight = 0;
  for (const corner of cornersOf(box)) {
    corner.sub(centre);
    halfWidth = Math.max(halfWidth, Math.abs(corner.dot(right)));
    halfHeight = Math.max(halfHeight, Math.abs(corner.dot(up)));
  }
  const half = Math.max(halfHeight, halfWidth / aspect, 0.001) * MARGIN;
  Object.assign(camera, { top: half, bottom: -half, right: half * aspect, left: -half * aspect });
  const distance = diagonal + 10;
  camera.up.copy(upHint);
  camera.position.copy(centre).addScaledVector(direction, distance);
  camera.near = 0.01;
  camera.far = 2 * distance + diagonal;
  camera.lookAt(centre);
  camera.updateProjectionMatrix();
  return (2 * half) / pictureHeight;
}
