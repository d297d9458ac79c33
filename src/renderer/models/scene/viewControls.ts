import { MOUSE, type OrthographicCamera, type PerspectiveCamera, TOUCH } from 'three';
import { OrbitControls } from 'three/examples/jsm/controls/OrbitControls.js';
import type { ViewMode } from './ViewMode';

export type ViewCamera = PerspectiveCamera | OrthographicCamera;
export type ViewControls = OrbitControls<ViewCamera>;

/** A notch of the wheel brings the view about a seventh nearer. */
const ZOOM_SPEED = 3;

/** Moves and zooms the view. Its own turning is off; see `Turn`. */
export function createControls(camera: ViewCamera, canvas: HTMLCanvasElement): ViewControls {
  const controls = new OrbitControls(camera, canvas);
  return Object.assign(controls, {
    enableDamping: true,
    dampingFactor: 0.1,
    enableRotate: false,
    zoomToCursor: true,
    zoomSpeed: ZOOM_SPEED,
  });
}

/**
 * The primary button and a single finger turn the 3D view, and move the others, unless they are wanted for
 * something else.
 */
export function bindControls(
  controls: ViewControls,
  camera: ViewCamera,
  mode: ViewMode,
  isFree: boolean,
): void {
  const [button, finger] = mode === '3d' ? [MOUSE.ROTATE, TOUCH.ROTATE] : [MOUSE.PAN, TOUCH.PAN];
  controls.object = camera;
  controls.mouseButtons = { LEFT: isFree ? button : null, MIDDLE: MOUSE.DOLLY, RIGHT: MOUSE.PAN };
  controls.touches = { ONE: isFree ? finger : null, TWO: TOUCH.DOLLY_PAN };
}
