import { MathUtils, Vector3 } from 'three';
import type { CPlane, RhinoViewName } from '../editorTypes';

interface ViewPreset {
  /** Direction from the target to the camera. */
  readonly from: Vector3;
  readonly up: Vector3;
  /** Normal of the construction plane. */
  readonly plane: Vector3;
}

const x = new Vector3(1, 0, 0);
const y = new Vector3(0, 1, 0);
const z = new Vector3(0, 0, 1);

/** Directions in the drawn scene: Y is up, and -Z is the Y axis of the model. */
export const rhinoViewPresets: Readonly<Record<RhinoViewName, ViewPreset>> = {
  Top: { from: y, up: new Vector3(0, 0, -1), plane: y },
  Perspective: { from: new Vector3(1, 0.8, 1).normalize(), up: y, plane: y },
  Front: { from: z, up: y, plane: z },
  Right: { from: x, up: y, plane: x },
};

const worldPlane: CPlane = { origin: [0, 0, 0], x: [1, 0, 0], y: [0, 1, 0] };

/** The construction plane of each view, in model coordinates. */
export const rhinoViewCPlanes: Readonly<Record<RhinoViewName, CPlane>> = {
  Top: worldPlane,
  Perspective: worldPlane,
  Front: { origin: [0, 0, 0], x: [1, 0, 0], y: [0, 0, 1] },
  Right: { origin: [0, 0, 0], x: [0, 1, 0], y: [0, 0, 1] },
};

/** Half the height of 35 mm film, in millimetres. */
const HALF_FILM = 12;

/** Convert between the vertical field of view in degrees and the focal length in millimetres. */
export const lensFromFov = (fov: number): number => HALF_FILM / Math.tan(MathUtils.degToRad(fov) / 2);
export const fovFromLens = (lens: number): number => 2 * MathUtils.radToDeg(Math.atan(HALF_FILM / lens));
