import type { Rectangle, ShellDisplays } from '../../../shell/shell';

const POLL_MS = 100;
const CORNER_POINTS = 4;
const READS_NEEDED = 2;

/**
 * Stops the agent's work in other programs when the user moves the pointer into a corner of any display. It
 * stays armed until it is reset.
 */
export class KillSwitch {
  #armed = false;
  #hits = 0;
  #poll: NodeJS.Timeout | undefined;

  constructor(
    private readonly displays: Pick<ShellDisplays, 'areas' | 'pointer'>,
    /** Whether an agent works in other programs. Otherwise, the switch stops watching the pointer. */
    private readonly isNeeded: () => boolean,
    private readonly onArmed: () => void,
  ) {}

  get armed(): boolean {
    return this.#armed;
  }

  start(): void {
    this.#poll ??= setInterval(() => this.#look(), POLL_MS).unref();
  }

  stop(): void {
    clearInterval(this.#poll);
    this.#poll = undefined;
    this.#hits = 0;
  }

  reset(): void {
    this.#armed = false;
    this.#hits = 0;
  }

  #look(): void {
    if (!this.isNeeded()) {
      this.stop();
      return;
    }
    const { pointer, areas } = this.displays;
    if (!pointer) return;
    this.#hits = areas.some((area) => isInCorner(pointer, area)) ? this.#hits + 1 : 0;
    if (this.#hits < READS_NEEDED || this.#armed) return;
    this.#armed = true;
    this.onArmed();
  }
}

function isInCorner(
  point: { readonly x: number; readonly y: number },
  { x, y, width, height }: Rectangle,
): boolean {
  const isNear = (value: number, ...edges: readonly number[]) =>
    edges.some((edge) => Math.abs(value - edge) <= CORNER_POINTS);
  return isNear(point.x, x, x + width - 1) && isNear(point.y, y, y + height - 1);
}
