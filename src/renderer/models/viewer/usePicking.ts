import { useEffectEvent, useLayoutEffect } from 'react';
import type { ModelViewport } from '../scene/ModelViewport';
import { rayAt } from '../scene/rayAt';
import type { LoadedModel } from './LoadedModel';

const CLICK_TOLERANCE_PX = 4;
/** Beyond so many meshes, the pointer doesn't tell what it is over. */
const HOVER_PICK_MESH_LIMIT = 20_000;

export type OnPick = (id: string | null, additive: boolean) => void;

/**
 * Finds the element that is clicked, or with Enter the one in the middle of the view. A drag moves the view and
 * is no click.
 */
export function usePicking(viewport: ModelViewport | null, loaded: LoadedModel | null, onPick: OnPick): void {
  const picked = useEffectEvent(onPick);
  // At once with the picture, so that no click on it is lost.
  useLayoutEffect(() => {
    if (!viewport || !loaded) return;
    const { canvas } = viewport;
    const pick = (x: number, y: number) => loaded.scene.pick(rayAt(viewport, x, y));
    const listening = new AbortController();
    const { signal } = listening;
    let press: PointerEvent | null = null;
    canvas.addEventListener(
      'pointerdown',
      (event) => {
        press = event.button === 0 ? event : null;
      },
      { signal },
    );
    canvas.addEventListener(
      'pointerup',
      (event) => {
        const way = press
          ? Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY)
          : Number.POSITIVE_INFINITY;
        press = null;
        if (way <= CLICK_TOLERANCE_PX) picked(pick(event.clientX, event.clientY), event.shiftKey);
      },
      { signal },
    );

    canvas.addEventListener(
      'keydown',
      ({ key, shiftKey }) => {
        const { left, top, width, height } = canvas.getBoundingClientRect();
        if (key === 'Enter') picked(pick(left + width / 2, top + height / 2), shiftKey);
      },
      { signal },
    );

    let frame = 0;
    const hover = (event: PointerEvent) => {
      if (event.buttons !== 0) return;
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(() => {
        canvas.style.cursor = pick(event.clientX, event.clientY) === null ? '' : 'pointer';
      });
    };
    if (loaded.model.meshCount <= HOVER_PICK_MESH_LIMIT) {
      canvas.addEventListener('pointermove', hover, { signal });
    }
    return () => {
      listening.abort();
      cancelAnimationFrame(frame);
      canvas.style.cursor = '';
    };
  }, [viewport, loaded]);
}
