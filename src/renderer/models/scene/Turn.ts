import type { Vector3 } from 'three';
import type { ModelViewport } from './ModelViewport';
import { turnView } from './turnView';

/** Angle in radians for a drag over the full height of the view. */
const RADIANS = Math.PI / 1.25;
const KEY_RADIANS = Math.PI / 36;
/** Direction of each arrow key: left, then down. */
const KEYS: Readonly<Record<string, readonly [number, number]>> = {
  ArrowLeft: [1, 0],
  ArrowRight: [-1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

interface Drag {
  readonly pointer: number;
  x: number;
  y: number;
  /** Point that the camera turns around, or null to turn on the spot. */
  readonly pivot: Vector3 | null;
}

/**
 * Turns the 3D view. The user looks around with the primary button or the arrow keys, and with Alt orbits the
 * point under the pointer.
 */
export class Turn {
  enabled = true;
  readonly #pressed = new Set<number>();
  #drag: Drag | null = null;

  constructor(
    private readonly viewport: ModelViewport,
    signal: AbortSignal,
  ) {
    const { canvas } = viewport;
    canvas.addEventListener('pointerdown', this.#press, { signal });
    canvas.addEventListener('pointermove', this.#move, { signal });
    canvas.addEventListener('pointerup', this.#release, { signal });
    canvas.addEventListener('pointercancel', this.#release, { signal });
    canvas.addEventListener('keydown', this.#pressKey, { signal });
  }

  readonly #pressKey = (event: KeyboardEvent) => {
    const turn = KEYS[event.key];
    const { mode, perspective, controls } = this.viewport;
    if (!turn || mode !== '3d' || event.altKey || event.ctrlKey || event.metaKey) return;
    event.preventDefault();
    const [left, down] = turn;
    turnView(perspective, controls.target, perspective.position, left * KEY_RADIANS, down * KEY_RADIANS);
    this.viewport.requestRender();
  };

  readonly #press = (event: PointerEvent) => {
    const { pointerId: pointer, clientX: x, clientY: y } = event;
    this.#pressed.add(pointer);
    // Two fingers move and zoom the view instead.
    if (this.#pressed.size > 1) return this.#end();
    const { mode, canvas, controls } = this.viewport;
    const isOther = event.button !== 0 || event.ctrlKey || event.metaKey || event.shiftKey;
    if (!this.enabled || mode !== '3d' || isOther) return;
    const pivot = event.altKey ? (this.viewport.pointAt(x, y) ?? controls.target.clone()) : null;
    this.#drag = { pointer, x, y, pivot };
    canvas.setPointerCapture(pointer);
    this.viewport.setInteracting('turn', true);
  };

  readonly #move = ({ pointerId, clientX, clientY }: PointerEvent) => {
    const drag = this.#drag;
    if (drag?.pointer !== pointerId) return;
    const { perspective, controls, canvas } = this.viewport;
    const step = RADIANS / Math.max(1, canvas.clientHeight);
    const left = (drag.x - clientX) * step;
    const down = (clientY - drag.y) * step;
    turnView(perspective, controls.target, drag.pivot ?? perspective.position, left, down);
    Object.assign(drag, { x: clientX, y: clientY });
    this.viewport.requestRender();
  };

  readonly #release = ({ pointerId }: PointerEvent) => {
    this.#pressed.delete(pointerId);
    if (this.#drag?.pointer === pointerId) this.#end();
  };

  #end(): void {
    if (!this.#drag) return;
    this.#drag = null;
    this.viewport.setInteracting('turn', false);
  }
}
