import { type Camera, Matrix4, type Object3D } from 'three';

const KEY = 'dolvaOptional';
/** From the request for a frame to its drawing: more means that the graphics can't keep up. */
const SLOW_MS = 50;
/** So many slow frames in a row are no accident. */
const SLOW_FRAMES = 3;
const REST_MS = 200;

/** Marks what may be missing while the view moves. */
export function setOptional(object: Object3D, isOptional: boolean): void {
  object.userData[KEY] = isOptional;
}

/** Leaves the optional parts of a slow model out while the view moves, and draws them once it rests. */
export class OptionalParts {
  readonly #lastView = new Matrix4();
  #slowFrames = 0;
  #areOut = false;
  #rest: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly content: Object3D,
    private readonly requestRender: () => void,
  ) {}

  /** Before each frame; `waited` is how long ago it was asked for. */
  choose(camera: Camera, waited: number): void {
    camera.updateMatrixWorld();
    const view = camera.matrixWorld;
    const moves = !view.equals(this.#lastView);
    this.#lastView.copy(view);
    if (moves && this.#slowFrames < SLOW_FRAMES)
      this.#slowFrames = waited > SLOW_MS ? this.#slowFrames + 1 : 0;
    this.#leaveOut(moves && this.#slowFrames === SLOW_FRAMES);
  }

  /** Draws all of it now. */
  bringBack(): void {
    this.#leaveOut(false);
  }

  #leaveOut(areOut: boolean): void {
    clearTimeout(this.#rest);
    if (areOut) this.#rest = setTimeout(this.requestRender, REST_MS);
    if (areOut === this.#areOut) return;
    this.#areOut = areOut;
    this.content.traverse((object) => {
      // Whether it is visible at all is for its owner to say.
      if (!areOut) object.layers.enable(0);
      else if (object.userData[KEY] === true) object.layers.disable(0);
    });
  }
}
