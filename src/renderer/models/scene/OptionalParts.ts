import { type Camera, Matrix4, type Object3D } from 'three';

const KEY = 'dolvaOptional';
/** Time in ms between the request for a frame and its drawing above which the frame counts as slow. */
const SLOW_MS = 50;
/** Number of consecutive slow frames after which optional parts are left out. */
const SLOW_FRAMES = 3;
const REST_MS = 200;
/**
 * Smallest change of the camera's matrix that counts as a movement: a millimetre. The controls bring the view
 * to rest with ever smaller steps.
 */
const MIN_CHANGE = 1e-3;

/** Sets whether an object may be left out while the view moves. */
export function setOptional(object: Object3D, isOptional: boolean): void {
  object.userData[KEY] = isOptional;
}

/** Speeds up slow models: hides their optional parts while the view moves, and draws them when it stops. */
export class OptionalParts {
  readonly #lastView = new Matrix4();
  #slowFrames = 0;
  #areOut = false;
  #rest: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly content: Object3D,
    private readonly requestRender: () => void,
  ) {}

  /** Called before each frame. `waited` is the time in ms since the frame was requested. */
  choose(camera: Camera, waited: number): void {
    camera.updateMatrixWorld();
    const view = camera.matrixWorld;
    const last = this.#lastView.elements;
    const moves = view.elements.some((value, at) => Math.abs(value - (last[at] ?? 0)) > MIN_CHANGE);
    this.#lastView.copy(view);
    if (moves && this.#slowFrames < SLOW_FRAMES)
      this.#slowFrames = waited > SLOW_MS ? this.#slowFrames + 1 : 0;
    this.#leaveOut(moves && this.#slowFrames === SLOW_FRAMES);
  }

  /** Makes all parts visible again. */
  bringBack(): void {
    this.#leaveOut(false);
  }

  #leaveOut(areOut: boolean): void {
    clearTimeout(this.#rest);
    if (areOut) this.#rest = setTimeout(this.requestRender, REST_MS);
    if (areOut === this.#areOut) return;
    this.#areOut = areOut;
    this.content.traverse((object) => {
      // Uses layers, because the `visible` property belongs to the owner of the object.
      if (!areOut) object.layers.enable(0);
      else if (object.userData[KEY] === true) object.layers.disable(0);
    });
  }
}
