import { Vector3 } from 'three';
import type { ModelViewport } from './ModelViewport';

/**
 * Movement for each key, sideways and forwards. Keys are identified by their position, so that this works on
 * all keyboard layouts.
 */
const KEYS: Readonly<Record<string, readonly [number, number]>> = {
  KeyW: [0, 1],
  KeyA: [-1, 0],
  KeyS: [0, -1],
  KeyD: [1, 0],
};
/** Speed per second, as a share of the visible area's size. */
const SPEED = 0.6;
const MAX_STEP_S = 0.1;
/**
 * Assumed duration of the first frame in ms. Without it, a tap just before a frame wouldn't move the view.
 */
const FRAME_MS = 16;

/** Moves the view with the keys W, A, S and D while the canvas has the focus. */
export class Walk {
  readonly #held = new Set<string>();
  /** Keys pressed since the last frame, so that a short tap counts too. */
  readonly #tapped = new Set<string>();
  readonly #velocity = new Vector3();
  /** Time of the last frame in ms, or null if the view doesn't move. */
  #lastFrame: number | null = null;

  constructor(
    private readonly viewport: ModelViewport,
    signal: AbortSignal,
  ) {
    const { canvas } = viewport;
    canvas.addEventListener('keydown', this.#press, { signal });
    canvas.addEventListener('keyup', ({ code }) => this.#held.delete(code), { signal });
    canvas.addEventListener('blur', this.#letGo, { signal });
    window.addEventListener('blur', this.#letGo, { signal });
  }

  readonly #letGo = () => {
    this.#held.clear();
    this.#tapped.clear();
  };

  readonly #press = (event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey || event.altKey) return this.#letGo();
    if (!(event.code in KEYS)) return;
    event.preventDefault();
    this.#held.add(event.code);
    this.#tapped.add(event.code);
    this.#lastFrame ??= performance.now() - FRAME_MS;
    this.viewport.setInteracting('walk', true);
    this.viewport.requestRender();
  };

  /** Moves the view by one frame. Returns whether the movement continues. */
  advance(): boolean {
    if (this.#lastFrame === null) return false;
    const now = performance.now();
    const seconds = Math.min(MAX_STEP_S, (now - this.#lastFrame) / 1000);
    this.#lastFrame = now;
    const { activeCamera: camera, mode, controls, canvas } = this.viewport;
    if (canvas.clientWidth === 0) this.#letGo();

    const right = new Vector3();
    const up = new Vector3();
    const back = new Vector3();
    camera.matrixWorld.extractBasis(right, up, back);
    const forwards = mode === '3d' ? back.negate() : up;
    const wanted = new Vector3();
    for (const key of new Set([...this.#held, ...this.#tapped])) {
      const [sideways, ahead] = KEYS[key] ?? [0, 0];
      wanted.addScaledVector(right, sideways).addScaledVector(forwards, ahead);
    }
    this.#tapped.clear();
    const speed = SPEED * this.viewport.reach;
    wanted.clampLength(0, 1).multiplyScalar(speed);
    this.#velocity.lerp(wanted, 1 - Math.exp(-10 * seconds));
    camera.position.addScaledVector(this.#velocity, seconds);
    controls.target.addScaledVector(this.#velocity, seconds);

    const rests = this.#held.size === 0 && this.#velocity.length() <= Math.max(1e-9, speed * 0.01);
    if (rests) {
      this.#velocity.set(0, 0, 0);
      this.#lastFrame = null;
      this.viewport.setInteracting('walk', false);
    }
    return !rests;
  }
}
