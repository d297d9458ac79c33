import type { OverlayEvent } from '../../shared/records/overlay';
import { Chip } from './Chip';
import { Cursor } from './Cursor';
import { element, type Point } from './element';
import { keyCap } from './keyCaps';
import './overlay.css';

const GREY = '#9aa0ab';
const ORANGE = '#ffa743';
const SECOND_CLICK_MS = 140;
const TYPED_SHOWN = 48;

/** Shows that the agent is controlling the desktop, and what it does there. */
export class OverlayView {
  readonly #cursor = new Cursor();
  readonly #chip: Chip;
  readonly #status = document.createElement('span');

  constructor(private readonly root: HTMLElement) {
    this.#chip = new Chip(root);
    root.classList.add('agent-overlay');
    const pill = element('pill', element('dot'), this.#status);
    root.replaceChildren(element('frame'), pill, this.#cursor.element, this.#chip.element);
    this.#cursor.move({ x: root.clientWidth / 2, y: root.clientHeight / 2 }, true);
  }

  draw(event: OverlayEvent): void {
    const point = { x: event.x ?? 0, y: event.y ?? 0 };
    switch (event.type) {
      case 'status':
        this.#status.textContent = `Dolva is controlling ${event.target_app || 'the computer'}`;
        this.root.toggleAttribute('data-active', true);
        return;
      case 'reset':
        this.root.removeAttribute('data-active');
        this.#chip.hide();
        return;
      case 'move':
        this.#cursor.move(point, event.instant);
        return;
      case 'click':
        this.#click(point, event);
        return;
      case 'drag_start':
        this.#cursor.move(point);
        this.#cursor.press();
        this.#ripple(point);
        return;
      case 'drag_move':
        this.#cursor.move(point, true);
        return;
      case 'drag_end':
        this.#cursor.move(point);
        this.#cursor.release();
        this.#ripple(point);
        return;
      case 'scroll': {
        const arrow = document.createElement('b');
        arrow.textContent = scrollArrow(event);
        this.#cursor.move(point);
        this.#chip.show([arrow, ' scroll'], point);
        return;
      }
      case 'type':
        this.#chip.show([element('typed', typedText(event.text ?? ''))], this.#cursor.point);
        return;
      case 'keypress': {
        const caps = (event.keys ?? []).map((key) => element('key', keyCap(key)));
        this.#chip.show(
          caps.flatMap((cap, index) => (index === 0 ? [cap] : ['+', cap])),
          this.#cursor.point,
        );
      }
    }
  }

  #click(point: Point, { button = 'left', count }: OverlayEvent): void {
    const colour = button === 'right' ? ORANGE : GREY;
    this.#cursor.move(point);
    this.#cursor.click();
    this.#ripple(point, colour);
    if (count === 2) this.#ripple(point, colour, SECOND_CLICK_MS);
    if (button !== 'left') {
      this.#chip.show([button === 'right' ? 'right click' : 'middle click'], point, 'alt');
    }
  }

  #ripple({ x, y }: Point, colour = GREY, delayMs = 0): void {
    const ring = element('ripple');
    Object.assign(ring.style, {
      left: `${x}px`,
      top: `${y}px`,
      color: colour,
      animationDelay: `${delayMs}ms`,
    });
    ring.addEventListener('animationend', () => ring.remove());
    this.root.append(ring);
  }
}

function scrollArrow({ dx = 0, dy = 0 }: OverlayEvent): string {
  if (Math.abs(dy) >= Math.abs(dx)) return dy > 0 ? '⇣' : '⇡';
  return dx > 0 ? '⇢' : '⇠';
}

function typedText(text: string): string {
  const shown = text.length > TYPED_SHOWN ? `${text.slice(0, TYPED_SHOWN)}…` : text;
  return shown.replaceAll('\n', '↩');
}
