import {
  MathUtils,
  OrthographicCamera,
  PerspectiveCamera,
  type Ray,
  Raycaster,
  Vector2,
  type Vector3,
} from 'three';
import type { ViewCamera } from '../../../models/scene/viewControls';
import type { RhinoView, RhinoViewName } from '../editorTypes';
import { fovFromLens, rhinoViewPresets } from './viewPresets';

/**
 * Smallest distance in metres at which a perspective camera draws, and the distance up to which all cameras draw
 * at least.
 */
const NEAR = 0.01;
const FAR = 100_000;
/** Factor that leaves some empty space around a fitted model. */
const MARGIN = 1.15;
const DEFAULT_LENS = 50;

export function newCamera(name: RhinoViewName): ViewCamera {
  const camera = name === 'Perspective' ? new PerspectiveCamera(35, 1, NEAR, FAR) : newOrthographic();
  camera.up.copy(rhinoViewPresets[name].up);
  return camera;
}

const newOrthographic = () => new OrthographicCamera(-1, 1, 1, -1, -FAR, FAR);

/**
 * Makes the camera draw what is around a target at this distance. A hall drawn in millimetres in a file set to
 * metres is hundreds of kilometres wide.
 */
function reachBeyond(camera: ViewCamera, distance: number): void {
  camera.far = Math.max(FAR, distance * 3);
  if (camera instanceof OrthographicCamera) camera.near = -camera.far;
}

function setHeight(camera: OrthographicCamera, half: number, aspect: number): void {
  Object.assign(camera, { top: half, bottom: -half, left: -half * aspect, right: half * aspect });
}

/** Whether a view has a size. Its cell is hidden while another view is maximised. */
export const hasSize = ({ rect }: RhinoView): boolean => rect.width >= 1 && rect.height >= 1;

const aspectOf = (view: RhinoView) => (hasSize(view) ? view.rect.width / view.rect.height : 1);

/**
 * Adapts the camera to the proportions of the view's cell. The shorter side keeps showing the same extent, so
 * that a fitted view stays fitted.
 */
export function fillRect(view: RhinoView): void {
  const { camera } = view;
  const aspect = aspectOf(view);
  const before = camera instanceof PerspectiveCamera ? camera.aspect : camera.right / camera.top;
  const taller = Math.min(1, before) / Math.min(1, aspect);
  if (camera instanceof PerspectiveCamera) {
    camera.aspect = aspect;
    camera.zoom /= taller;
  } else setHeight(camera, camera.top * taller, aspect);
  camera.updateProjectionMatrix();
}

/** Places the camera so that the whole sphere is visible. */
export function aimCamera(view: RhinoView, center: Vector3, radius: number): void {
  const { name, camera } = view;
  const { from, up } = rhinoViewPresets[name];
  const aspect = aspectOf(view);
  const reach = (Math.max(radius, 0.001) * MARGIN) / Math.min(1, aspect);
  camera.up.copy(up);
  camera.zoom = 1;
  if (camera instanceof PerspectiveCamera) {
    camera.aspect = aspect;
    const distance = reach / Math.tan(MathUtils.degToRad(camera.fov) / 2);
    camera.position.copy(center).addScaledVector(from, distance);
    reachBeyond(camera, distance);
  } else {
    camera.position.copy(center).addScaledVector(from, reach * 10);
    reachBeyond(camera, reach * 10);
    setHeight(camera, reach, aspect);
  }
  camera.lookAt(center);
  camera.updateProjectionMatrix();
}

/**
 * Returns a camera with the other projection, parallel or perspective, that shows the target at the same
 * size.
 */
export function withOtherProjection(view: RhinoView, target: Vector3): ViewCamera {
  const { camera: last } = view;
  const offset = last.position.clone().sub(target);
  const aspect = aspectOf(view);
  let camera: ViewCamera;
  if (last instanceof PerspectiveCamera) {
    camera = newOrthographic();
    setHeight(camera, (offset.length() * Math.tan(MathUtils.degToRad(last.fov) / 2)) / last.zoom, aspect);
  } else {
    const fov = fovFromLens(DEFAULT_LENS);
    camera = new PerspectiveCamera(fov, aspect, NEAR, FAR);
    offset.setLength(last.top / last.zoom / Math.tan(MathUtils.degToRad(fov) / 2));
  }
  camera.up.copy(last.up);
  camera.position.copy(target).add(offset);
  reachBeyond(camera, offset.length());
  camera.lookAt(target);
  camera.updateProjectionMatrix();
  return camera;
}

/**
 * Moves the near plane of a perspective camera as far away as its target allows. The depth buffer is too
 * coarse for a large site otherwise, so that surfaces show through others.
 */
export function setNearPlane(camera: ViewCamera, target: Vector3): void {
  const distance = camera.position.distanceTo(target);
  const near = Math.max(NEAR, distance / 1000);
  if (camera instanceof OrthographicCamera || camera.near === near) return;
  camera.near = near;
  // Never closer than before, because most of a large model is far beyond a near target.
  if (distance * 3 > camera.far) reachBeyond(camera, distance);
  camera.updateProjectionMatrix();
}

/** Returns the size of a pixel at a point of the scene. */
export function pixelAt({ camera, rect }: RhinoView, point: Vector3): number {
  if (camera instanceof OrthographicCamera) return (camera.top - camera.bottom) / camera.zoom / rect.height;
  const halfHeight = camera.position.distanceTo(point) * Math.tan(MathUtils.degToRad(camera.fov) / 2);
  return (2 * halfHeight) / camera.zoom / rect.height;
}

/** Returns a raycaster through a position in the view, given in pixels. */
export function raycasterAt({ camera, rect }: RhinoView, x: number, y: number): Raycaster {
  const raycaster = new Raycaster();
  camera.updateMatrixWorld();
  raycaster.setFromCamera(new Vector2((x / rect.width) * 2 - 1, 1 - (y / rect.height) * 2), camera);
  const { ray } = raycaster;
  // A parallel view also draws objects behind its camera, so the ray must start there.
  if (camera instanceof OrthographicCamera) ray.origin.addScaledVector(ray.direction, camera.near);
  return raycaster;
}

/**
 * Returns the point under the pointer on the view's construction plane, moved to pass through `through`. Null
 * if the ray of a perspective view misses the plane.
 */
export function planePoint(view: RhinoView, x: number, y: number, through: Vector3): Vector3 | null {
  const { origin, direction } = raycasterAt(view, x, y).ray;
  const { plane } = rhinoViewPresets[view.name];
  const distance = through.clone().sub(origin).dot(plane) / direction.dot(plane);
  // If a model is far from its origin, the plane may lie behind the camera. A parallel view still shows it.
  const isSeen = Number.isFinite(distance) && (distance >= 0 || view.camera instanceof OrthographicCamera);
  return isSeen ? origin.clone().addScaledVector(direction, distance) : null;
}

/**
 * Returns the position on an axis through a point that is closest to a ray, relative to that point. Null if the
 * axis is parallel to the ray.
 */
export function alongAxis({ origin, direction }: Ray, through: Vector3, axis: Vector3): number | null {
  const offset = through.clone().sub(origin);
  const slant = axis.dot(direction);
  const dd = direction.dot(direction);
  const denominator = axis.dot(axis) * dd - slant * slant;
  if (Math.abs(denominator) < 1e-9) return null;
  return (slant * direction.dot(offset) - dd * axis.dot(offset)) / denominator;
}
