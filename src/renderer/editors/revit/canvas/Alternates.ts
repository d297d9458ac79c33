import type { PlanPoint } from '../../../../shared/cad/plan';
import { elementsUnder } from '../../../plans/picking';
import type { PlanScene } from '../../../plans/planTypes';

/** Maximum distance in pixels that the pointer may move between two presses of Tab. */
const MAX_POINTER_MOVE = 4;

/**
 * Cycles through the elements under the pointer with each press of Tab. A click selects the highlighted one.
 */
export class Alternates {
  #scene: PlanScene | null = null;
  #point: PlanPoint = { x: 0, y: 0 };
  #scale = 1;
  #turn = 0;

  readonly pick = (scene: PlanScene, point: PlanPoint, scale: number): string | null => {
    const way = Math.hypot(point.x - this.#point.x, point.y - this.#point.y) * scale;
    if (this.#turn === 0 || way > MAX_POINTER_MOVE) [this.#turn, this.#point] = [0, point];
    this.#scene = scene;
    this.#scale = scale;
    return this.#now;
  };

  /** Returns the next element, or null if there is no other. */
  next(): string | null {
    if (this.#found.length < 2) return null;
    this.#turn++;
    return this.#now;
  }

  get #now(): string | null {
    const found = this.#found;
    return found[this.#turn % found.length] ?? null;
  }

  get #found(): readonly string[] {
    return this.#scene ? elementsUnder(this.#scene, this.#point, this.#scale) : [];
  }
}
