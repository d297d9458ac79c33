import { MOUSE, type OrthographicCamera, type PerspectiveCamera, TOUCH } from 'three';
import { OrbitControls } from 'three/examples/jsm/controls/OrbitControls.js';
import type { ViewMode } from './ViewMode';

export type ViewCamera = PerspectiveCamera | OrthographicCamera;
export type ViewControls = OrbitControls<ViewCamera>;

/** Zooms in by about a seventh for each notch of the mouse wheel. */
const ZOOM_SPEED = 3;

/** Share of its speed that a released view loses in each frame at 60 frames per second. */
const DAMPING = 0.1;
const FRAME_MS = 1000 / 60;

/**
 * Adapts the damping to the duration of a frame. The controls slow the view down by the same share in each
 * frame, so it would otherwise glide on for many seconds where frames take long.
 */
export function dampOver(controls: ViewControls, frameMs: number): void {
  controls.dampingFactor = 1 - (1 - DAMPING) ** (frameMs / FRAME_MS);
}

/** Creates the controls that move and zoom the view. Turning is disabled here, because `Turn` handles it. */
export function createControls(camera: ViewCamera, canvas: HTMLCanvasElement): ViewControls {
  const controls = new OrbitControls(camera, canvas);
  return Object.assign(controls, {
    enableDamping: true,
    enableRotate: false,
    zoomToCursor: true,
    zoomSpeed: ZOOM_SPEED,
  });
}

/**
 * Assigns mouse buttons and fingers. The primary button and a single finger turn the 3D view and move the
 * other views, unless `isFree` is false because another tool uses them.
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
