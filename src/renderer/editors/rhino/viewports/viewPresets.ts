import { MathUtils, Vector3 } from 'three';
import type { CPlane, RhinoViewName } from '../editorTypes';

interface ViewPreset {
  /** From the target to the camera. */
  readonly from: Vector3;
  readonly up: Vector3;
  /** Across the construction plane. */
  readonly plane: Vector3;
}

const x = new Vector3(1, 0, 0);
const y = new Vector3(0, 1, 0);
const z = new Vector3(0, 0, 1);

/** As things are drawn: Y is up, and -Z is the model's Y. */
export const rhinoViewPresets: Readonly<Record<RhinoViewName, ViewPreset>> = {
  Top: { from: y, up: new Vector3(0, 0, -1), plane: y },
  Perspective: { from: new Vector3(1, 0.8, 1).normalize(), up: y, plane: y },
  Front: { from: z, up: y, plane: z },
  Right: { from: x, up: y, plane: x },
};

const worldPlane: CPlane = { origin: [0, 0, 0], x: [1, 0, 0], y: [0, 1, 0] };

/** In which somebody draws in each view, in the coordinates of the model. */
export const rhinoViewCPlanes: Readonly<Record<RhinoViewName, CPlane>> = {
  Top: worldPlane,
  Perspective: worldPlane,
  Front: { origin: [0, 0, 0], x: [1, 0, 0], y: [0, 0, 1] },
  Right: { origin: [0, 0, 0], x: [0, 1, 0], y: [0, 0, 1] },
};

/** Half the height of a film of 35 mm. */
const HALF_FILM = 12;

/** The angle is the vertical one, in degrees; the lens in millimetres. */
export const lensFromFov = (fov: number): number => HALF_FILM / Math.tan(MathUtils.degToRad(fov) / 2);
export const fovFromLens = (lens: number): number => 2 * MathUtils.radToDeg(Math.atan(HALF_FILM / lens));
