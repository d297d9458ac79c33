import { pause } from '../../backend/pause';
import type { Rect } from './filmGeometry';
import { handoffTarget } from './handoffTarget';

const HANDOFF_TIME_SCALE = 1.2;

export interface HandoffPieces {
  readonly layer: HTMLElement;
  readonly backdrop: HTMLElement;
  readonly word: Element;
  /**
   * The flying mark in the colours of the theme. `filmMark` lies on top of it, in the colours of the film.
   */
  readonly mark: HTMLElement;
  readonly filmMark: HTMLElement;
}

export interface HandoffEvents {
  /** Called when the handoff covers everything below it. */
  onCovered(): void;
  /** Called when the mark has reached its position on the start page. */
  onLanded(): void;
  onDone(): void;
}

export interface HandoffOptions {
  readonly fromFilm: boolean;
  readonly reducedMotion: boolean;
}

/**
 * Plays the transition to the start page. Always ends with `onDone`, except after the signal was aborted:
 * then no more events are sent.
 */
export async function playHandoff(
  pieces: HandoffPieces,
  options: HandoffOptions,
  events: HandoffEvents,
  signal: AbortSignal,
): Promise<void> {
  try {
    await play(pieces, options, events, signal);
  } catch (error) {
    if (signal.aborted) return;
    console.error('The launch could not be animated', error);
    events.onDone();
  }
}

/** Uses timers instead of the end events of animations, because a hidden window never fires them. */
async function play(
  pieces: HandoffPieces,
  { fromFilm, reducedMotion }: HandoffOptions,
  events: HandoffEvents,
  signal: AbortSignal,
): Promise<void> {
  const { layer, backdrop, word, mark, filmMark } = pieces;
  const wait = async (ms: number) => {
    await pause(ms * HANDOFF_TIME_SCALE, signal);
    signal.throwIfAborted();
  };
  const show = (element: Element) => animate(element, { opacity: 1 }, 0);
  const hide = (element: Element) => animate(element, { opacity: 0 }, 0);

  if (reducedMotion) {
    hide(word);
    hide(mark);
    show(layer);
    events.onCovered();
    await wait(200);
    animate(backdrop, { opacity: 0 }, 600);
    await wait(600);
    events.onLanded();
    await wait(1000);
    events.onDone();
    return;
  }

  if (fromFilm) {
    animate(layer, { opacity: [0, 1] }, 260, 'ease-out');
    await wait(260);
  } else {
    hide(word);
    show(layer);
    animate(mark, { opacity: [0, 1] }, 480, 'ease-out');
    await wait(480);
  }
  events.onCovered();
  await wait(140);
  if (fromFilm) {
    animate(word, { opacity: 0, transform: 'translateY(10px)' }, 440, 'cubic-bezier(0.4, 0, 0.6, 1)');
  }
  await wait(240);

  const flight = 'cubic-bezier(0.66, 0, 0.18, 1)';
  animate(backdrop, { opacity: 0 }, 980, 'cubic-bezier(0.5, 0, 0.4, 1)');
  animate(filmMark, { opacity: [1, 1, 0], offset: [0, 0.3, 1] }, 980, flight);
  animate(mark, boxStyle(handoffTarget()), 980, flight);
  await wait(980);
  events.onLanded();
  animate(mark, { opacity: 0 }, 160);
  await wait(1000);
  events.onDone();
}

export function boxStyle({ x, y, w, h }: Rect) {
  return { left: `${x}px`, top: `${y}px`, width: `${w}px`, height: `${h}px` };
}

/** Animates an element, which keeps its final state. */
function animate(element: Element, frames: PropertyIndexedKeyframes, ms: number, easing = 'ease'): void {
  element.animate(frames, { duration: ms * HANDOFF_TIME_SCALE, easing, fill: 'forwards' });
}
