import { element, type Point, placeAt } from './element';

const CLICK_MS = 160;
const ARROW = `<svg width="26" height="27" viewBox="0 0 26 27" aria-hidden="true">
  <path d="M5 2 L5 20.5 L9.8 16.3 L13 23.6 L16.6 22 L13.4 14.9 L19.8 14.4 Z" />
</svg>`;

/** The agent's pointer, shown in addition to the user's. */
export class Cursor {
  readonly element = element('cursor', element('arrow'), element('tag', 'Dolva'));
  #point: Point = { x: 0, y: 0 };
  #releaseTimer: number | undefined;

  constructor() {
    const [arrow] = this.element.children;
    if (arrow) arrow.innerHTML = ARROW;
  }

  get point(): Point {
    return this.#point;
  }

  move(point: Point, instant = false): void {
    this.#point = point;
    this.element.toggleAttribute('data-instant', instant);
    placeAt(this.element, point);
  }

  press(): void {
    clearTimeout(this.#releaseTimer);
    this.element.toggleAttribute('data-pressed', true);
  }

  release(): void {
    this.element.removeAttribute('data-pressed');
  }

  click(): void {
    this.press();
    this.#releaseTimer = window.setTimeout(() => this.release(), CLICK_MS);
  }
}
