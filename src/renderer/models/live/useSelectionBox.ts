import { useEffectEvent, useLayoutEffect, useState } from 'react';
import type { BoxTake } from '../../kit/marquee';
import type { ScreenRect } from '../elements/boxSelection';
import type { ModelViewport } from '../scene/ModelViewport';
import { isNear } from '../viewer/usePicking';
import type { PatchedScene } from './PatchedScene';

export interface SelectionBoxOptions {
  readonly enabled: boolean;
  modeOf(box: ScreenRect): BoxTake;
  onStart(): void;
  onTake(ids: readonly string[], additive: boolean): void;
}

export interface SelectionBox {
  /** Box in pixels of the canvas, from the first corner to the pointer, or null if none is being drawn. */
  readonly box: ScreenRect | null;
  /** Ids of the elements that the box would select now. */
  readonly taken: ReadonlySet<string>;
}

const NONE: SelectionBox = { box: null, taken: new Set() };

/**
 * Lets the user draw selection boxes with the primary mouse button. A click without movement is not handled
 * here.
 */
export function useSelectionBox(
  viewport: ModelViewport | null,
  scene: PatchedScene | null,
  { enabled, modeOf, onStart, onTake }: SelectionBoxOptions,
): SelectionBox {
  const [state, setState] = useState(NONE);
  const takenBy = useEffectEvent((view: ModelViewport, elements: PatchedScene, box: ScreenRect) => {
    const mode = modeOf(box) === 'inside' ? 'inside' : 'touch';
    return elements.elementsInRect(view.activeCamera, toDevice(box, view.canvas), mode);
  });
  const start = useEffectEvent(onStart);
  const take = useEffectEvent(onTake);

  useLayoutEffect(() => {
    if (!viewport || !scene || !enabled) return;
    const { canvas } = viewport;
    viewport.setLookEnabled(false);
    const listening = new AbortController();
    const { signal } = listening;
    let press: PointerEvent | null = null;
    let box: ScreenRect | null = null;
    let frame = 0;
    /**
     * Earliest time of the next preview. Slow previews are spaced out so that the box keeps up with the
     * pointer.
     */
    let notBefore = 0;

    const preview = () => {
      if (!box) return;
      const began = performance.now();
      if (began < notBefore) {
        frame = requestAnimationFrame(preview);
        return;
      }
      frame = 0;
      const taken = new Set(takenBy(viewport, scene, box));
      setState((now) => (now.box ? { ...now, taken } : now));
      const now = performance.now();
      notBefore = now + 2 * (now - began);
    };
    const end = () => {
      cancelAnimationFrame(frame);
      [press, box, frame] = [null, null, 0];
      setState(NONE);
    };
    const listen = <Name extends 'pointerdown' | 'pointermove' | 'pointerup' | 'pointercancel'>(
      name: Name,
      listener: (event: PointerEvent) => void,
    ) => canvas.addEventListener(name, listener, { signal });

    listen('pointerdown', (event) => {
      if (press || event.button !== 0) {
        // Two fingers move the view.
        if (event.pointerType === 'touch') end();
        return;
      }
      press = event;
      canvas.setPointerCapture(event.pointerId);
      start();
    });
    listen('pointermove', (event) => {
      if (event.pointerId !== press?.pointerId || (!box && isNear(press, event))) return;
      const { left, top } = canvas.getBoundingClientRect();
      box = {
        x0: press.clientX - left,
        y0: press.clientY - top,
        x1: event.clientX - left,
        y1: event.clientY - top,
      };
      setState(({ taken }) => ({ box, taken }));
      frame ||= requestAnimationFrame(preview);
    });
    listen('pointerup', (event) => {
      if (event.pointerId !== press?.pointerId) return;
      const taken = box && takenBy(viewport, scene, box);
      const additive = press.shiftKey;
      end();
      if (taken) take(taken, additive);
    });
    listen('pointercancel', end);
    const cancel = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || !box) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      end();
    };
    // Captured first, so that Escape only cancels the box and nothing else.
    window.addEventListener('keydown', cancel, { signal, capture: true });
    return () => {
      listening.abort();
      end();
      viewport.setLookEnabled(true);
    };
  }, [viewport, scene, enabled]);
  return state;
}

/** Converts pixels of the canvas to normalised device coordinates. */
function toDevice({ x0, y0, x1, y1 }: ScreenRect, { clientWidth, clientHeight }: HTMLElement): ScreenRect {
  const across = (x: number) => (x / Math.max(1, clientWidth)) * 2 - 1;
  const up = (y: number) => 1 - (y / Math.max(1, clientHeight)) * 2;
  return { x0: across(x0), y0: up(y0), x1: across(x1), y1: up(y1) };
}
