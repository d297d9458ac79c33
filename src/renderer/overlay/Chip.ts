import { chipPlace } from './chipPlace';
import { element, type Point, placeAt } from './element';

const SHOWN_MS = 1400;

/** The small label that shows what the agent is doing. A new label replaces the previous one. */
export class Chip {
  readonly element = element('chip');
  #hideTimer: number | undefined;

  constructor(private readonly root: HTMLElement) {}

  show(content: readonly (Node | string)[], point: Point, tone: 'accent' | 'alt' = 'accent'): void {
    const chip = this.element;
    chip.replaceChildren(...content);
    chip.dataset.tone = tone;
    const size = { width: chip.offsetWidth || 160, height: chip.offsetHeight || 28 };
    placeAt(chip, chipPlace(point, size, { width: this.root.clientWidth, height: this.root.clientHeight }));
    chip.toggleAttribute('data-shown', true);
    clearTimeout(this.#hideTimer);
    this.#hideTimer = window.setTimeout(() => this.hide(), SHOWN_MS);
  }

  hide(): void {
    this.element.removeAttribute('data-shown');
  }
}
