import { type Box3, MathUtils, type OrthographicCamera, PerspectiveCamera, Vector3 } from 'three';
import type { SideView } from './ViewMode';

/** Default direction from the centre of the model to the camera. */
const CORNER = new Vector3(1, 0.8, 1).normalize();
const UP = new Vector3(0, 1, 0);
const SIDES: Readonly<Record<SideView, Vector3>> = {
  north: new Vector3(0, 0, -1),
  south: new Vector3(0, 0, 1),
  east: new Vector3(1, 0, 0),
  west: new Vector3(-1, 0, 0),
};
const MARGIN = { corner: 1.08, plan: 1.1, side: 1.15 };
const MIN_HALF_HEIGHT = 0.5;

interface Extent {
  readonly centre: Vector3;
  readonly size: Vector3;
  readonly diagonal: number;
}

export function extentOf(box: Box3): Extent {
  const size = box.getSize(new Vector3());
  return { centre: box.getCenter(new Vector3()), size, diagonal: Math.max(0.01, size.length()) };
}

interface Framing {
  /** Direction from the centre of the box to the camera. Defaults to a view of one corner from above. */
  readonly direction?: Vector3;
  /** Magnification compared to showing the whole box. */
  readonly zoom?: number;
}

/** Places the camera as close as possible while the whole box is visible. */
export function fitPerspective(
  camera: PerspectiveCamera,
  box: Box3,
  { direction = CORNER, zoom = 1 }: Framing = {},
): void {
  const { centre, diagonal } = extentOf(box);
  const right = camera.up.clone().cross(direction).normalize();
  const up = direction.clone().cross(right);
  const slopeUp = Math.tan(MathUtils.degToRad(camera.fov / 2));
  const slopeRight = slopeUp * camera.aspect;
  let distance = Math.max(0.05 * diagonal, 0.001);
  for (const corner of cornersOf(box)) {
    corner.sub(centre);
    const depth = corner.dot(direction);
    distance = Math.max(
      distance,
      Math.abs(corner.dot(right)) / slopeRight + depth,
      Math.abs(corner.dot(up)) / slopeUp + depth,
    );
  }
  distance *= MARGIN.corner / Math.max(0.05, zoom);
  camera.position.copy(centre).addScaledVector(direction, distance);
  // Parts of a few millimetres are closer than a centimetre.
  camera.near = Math.min(Math.max(0.01, distance / 1000), distance / 10);
  camera.far = distance * 100 + 4 * diagonal;
  camera.lookAt(centre);
  camera.updateProjectionMatrix();
}

/** Looks down onto the model with north up. */
export function fitPlan(camera: OrthographicCamera, box: Box3, aspect: number): void {
  const { centre, size } = extentOf(box);
  const halfHeight = Math.max(size.z, size.x / aspect) / 2;
  setHeight(camera, halfHeight * MARGIN.plan, aspect);
  camera.far = Math.max(100, 10 * size.y + 100);
  camera.position.set(centre.x, box.max.y + 10, centre.z);
  camera.up.set(0, 0, -1);
  camera.lookAt(centre);
  camera.updateProjectionMatrix();
}

export function fitSide(camera: OrthographicCamera, box: Box3, aspect: number, side: SideView): void {
  const { centre, size, diagonal } = extentOf(box);
  const width = SIDES[side].x === 0 ? size.x : size.z;
  setHeight(camera, (Math.max(size.y, width / aspect) / 2) * MARGIN.side, aspect);
  camera.far = Math.max(100, 4 * diagonal + 100);
  camera.position.copy(centre).addScaledVector(SIDES[side], diagonal + 10);
  camera.up.copy(UP);
  camera.lookAt(centre);
  camera.updateProjectionMatrix();
}

/** Extends the distances that a camera draws, so that nothing disappears outside the box it was fitted to. */
export function keepInRange(camera: OrthographicCamera | PerspectiveCamera, all: Box3): void {
  const forwards = camera.getWorldDirection(new Vector3());
  const depths = [...cornersOf(all)].map((corner) => corner.sub(camera.position).dot(forwards));
  const farthest = Math.max(...depths);
  if (camera instanceof PerspectiveCamera) {
    // Leaves room for zooming out until everything is visible.
    camera.far = Math.max(camera.far, farthest + 10 * extentOf(all).diagonal);
  } else {
    // Moving an orthographic camera backwards doesn't change what it shows.
    const behind = Math.max(0, camera.near - Math.min(...depths));
    camera.position.addScaledVector(forwards, -behind);
    camera.far = Math.max(camera.far, farthest + behind);
  }
  camera.updateProjectionMatrix();
}

function setHeight(camera: OrthographicCamera, halfHeight: number, aspect: number): void {
  camera.top = Math.max(halfHeight, MIN_HALF_HEIGHT);
  camera.bottom = -camera.top;
  camera.zoom = 1;
  camera.near = 0.01;
  setAspect(camera, aspect);
}

/** Sets the width for a new aspect ratio. The visible height stays the same. */
export function setAspect(camera: OrthographicCamera, aspect: number): void {
  camera.right = ((camera.top - camera.bottom) / 2) * aspect;
  camera.left = -camera.right;
  camera.updateProjectionMatrix();
}

export function* cornersOf({ min, max }: Box3): Generator<Vector3> {
  for (const x of [min.x, max.x]) {
    for (const y of [min.y, max.y]) {
      for (const z of [min.z, max.z]) yield new Vector3(x, y, z);
    }
  }
}
