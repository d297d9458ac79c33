import { MathUtils, OrthographicCamera, PerspectiveCamera, Raycaster, Vector2, type Vector3 } from 'three';
import type { ViewCamera } from '../../../models/scene/viewControls';
import type { RhinoView, RhinoViewName } from '../editorTypes';
import { fovFromLens, rhinoViewPresets } from './viewPresets';

const FAR = 100_000;
/** Air around a model that was fitted. */
const MARGIN = 1.15;
const DEFAULT_LENS = 50;

export function newCamera(name: RhinoViewName): ViewCamera {
  const camera = name === 'Perspective' ? new PerspectiveCamera(35, 1, 0.01, FAR) : newOrthographic();
  camera.up.copy(rhinoViewPresets[name].up);
  return camera;
}

const newOrthographic = () => new OrthographicCamera(-1, 1, 1, -1, -FAR, FAR);

function setHeight(camera: OrthographicCamera, half: number, aspect: number): void {
  Object.assign(camera, { top: half, bottom: -half, left: -half * aspect, right: half * aspect });
}

/** A cell is hidden while another view is alone. */
export const isDrawn = ({ rect }: RhinoView): boolean => rect.width >= 1 && rect.height >= 1;

const aspectOf = (view: RhinoView) => (isDrawn(view) ? view.rect.width / view.rect.height : 1);

/**
 * Takes over the proportions of the view's cell. The shorter side of the view goes on showing as much as before, so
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

/** Places the camera so that it shows a sphere, whichever way the view is longer. */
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
  } else {
    camera.position.copy(center).addScaledVector(from, reach * 10);
    setHeight(camera, reach, aspect);
  }
  camera.lookAt(center);
  camera.updateProjectionMatrix();
}

/** A parallel camera in place of a perspective one, or the other way round, by which things look as large. */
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
    camera = new PerspectiveCamera(fov, aspect, 0.01, FAR);
    offset.setLength(last.top / last.zoom / Math.tan(MathUtils.degToRad(fov) / 2));
  }
  camera.up.copy(last.up);
  camera.position.copy(target).add(offset);
  camera.lookAt(target);
  camera.updateProjectionMatrix();
  return camera;
}

/** How large a pixel of the view is at a point. */
export function pixelAt({ camera, rect }: RhinoView, point: Vector3): number {
  if (camera instanceof OrthographicCamera) return (camera.top - camera.bottom) / camera.zoom / rect.height;
  const halfHeight = camera.position.distanceTo(point) * Math.tan(MathUtils.degToRad(camera.fov) / 2);
  return (2 * halfHeight) / camera.zoom / rect.height;
}

/** Through a place in the view, in pixels. */
export function raycasterAt({ camera, rect }: RhinoView, x: number, y: number): Raycaster {
  const raycaster = new Raycaster();
  camera.updateMatrixWorld();
  raycaster.setFromCamera(new Vector2((x / rect.width) * 2 - 1, 1 - (y / rect.height) * 2), camera);
  const { ray } = raycaster;
  // A parallel view also draws what lies behind its camera.
  if (camera instanceof OrthographicCamera) ray.origin.addScaledVector(ray.direction, camera.near);
  return raycaster;
}

/** On the view's construction plane, moved to go through a point. Null where a perspective view looks past it. */
export function planePoint(view: RhinoView, x: number, y: number, through: Vector3): Vector3 | null {
  const { origin, direction } = raycasterAt(view, x, y).ray;
  const { plane } = rhinoViewPresets[view.name];
  const distance = through.clone().sub(origin).dot(plane) / direction.dot(plane);
  // The plane of a model far from its origin may lie behind the camera, which makes no difference without perspective.
  const isSeen = Number.isFinite(distance) && (distance >= 0 || view.camera instanceof OrthographicCamera);
  return isSeen ? origin.clone().addScaledVector(direction, distance) : null;
}
