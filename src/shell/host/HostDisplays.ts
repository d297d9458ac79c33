import { Notice } from '../../shared/lifecycle';
import type { Surroundings } from '../../shared/pageWire';
import type { Display, Rectangle, ShellDisplays, ShellWindow } from '../shell';
import { PointerWatch } from './PointerWatch';

const UNKNOWN_DISPLAY: Display = {
  id: 'primary',
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 0, width: 1920, height: 1080 },
  scale: 1,
};

/** The displays of the computer, as far as the pages of the windows report them. */
export class HostDisplays implements ShellDisplays {
  readonly onChanged = new Notice();
  /** Displays of the windows. Each page only reports its own. */
  readonly #displays = new Map<ShellWindow, Display>();
  readonly #pointerWatch: PointerWatch;
  /** Display that was reported last. */
  #last = UNKNOWN_DISPLAY;

  constructor(platform: NodeJS.Platform) {
    this.#pointerWatch = new PointerWatch(platform);
  }

  get primary(): Display {
    return this.#last;
  }

  get areas(): readonly Rectangle[] {
    return this.#pointerWatch.view?.screens ?? [this.#last.bounds];
  }

  get pointer(): ShellDisplays['pointer'] {
    return this.#pointerWatch.view?.pointer ?? null;
  }

  matching(area: Rectangle): Display {
    return [...this.#displays.values()].find(({ workArea }) => holdsMiddle(workArea, area)) ?? this.#last;
  }

  pointsOf({ x, y }: { readonly x: number; readonly y: number }) {
    return { x: x / this.#last.scale, y: y / this.#last.scale };
  }

  /** Records the display that the page of a window reports. */
  note(window: ShellWindow, screen: Surroundings['screen']): void {
    const { workX: x, workY: y, workWidth, workHeight, scale, ...size } = screen;
    const display: Display = {
      id: 'primary',
      bounds: { x: 0, y: 0, ...size },
      workArea: { x, y, width: workWidth, height: workHeight },
      scale,
    };
    this.#displays.set(window, display);
    const isNew = JSON.stringify(display) !== JSON.stringify(this.#last);
    this.#last = display;
    if (isNew) this.onChanged.emit();
  }

  forget(window: ShellWindow): void {
    this.#displays.delete(window);
  }

  stop(): void {
    this.#pointerWatch.stop();
  }
}

function holdsMiddle(outer: Rectangle, { x, y, width, height }: Rectangle): boolean {
  const left = x + width / 2 - outer.x;
  const top = y + height / 2 - outer.y;
  return left >= 0 && top >= 0 && left < outer.width && top < outer.height;
}
