import { useEffectEvent, useLayoutEffect } from 'react';
import type { Raycaster } from 'three';
import type { ModelViewport } from '../scene/ModelViewport';
import { rayAt } from '../scene/rayAt';

/** Distance in pixels beyond which a press counts as a drag instead of a click. */
const CLICK_TOLERANCE_PX = 4;

export interface PickingOptions {
  onPick(id: string | null, additive: boolean): void;
  /** Called with the element under the pointer, or null if there is none or the pointer leaves the view. */
  onHover?(id: string | null): void;
  /** Whether `onHover` is called. */
  readonly hovers: boolean;
  readonly cursor?: string;
}

/** An object that finds elements along a ray. */
interface Pickable {
  pick(raycaster: Raycaster): string | null;
}

/**
 * Reports the element that the user clicks. Enter picks the one in the centre of the view. Drags don't count
 * as clicks, because they move the view.
 */
export function usePicking(
  viewport: ModelViewport | null,
  scene: Pickable | null,
  { onPick, onHover, hovers, cursor = '' }: PickingOptions,
): void {
  const picked = useEffectEvent(onPick);
  const hovered = useEffectEvent((id: string | null) => onHover?.(id));
  // A layout effect, so that clicks work as soon as the model is visible.
  useLayoutEffect(() => {
    if (!viewport || !scene) return;
    const { canvas } = viewport;
    const pick = (x: number, y: number) => scene.pick(rayAt(viewport, x, y));
    const listening = new AbortController();
    const { signal } = listening;
    let press: PointerEvent | null = null;
    const endDrag = (event: PointerEvent) => {
      if (press && !isNear(press, event)) press = null;
    };
    canvas.addEventListener(
      'pointerdown',
      (event) => {
        press = event.button === 0 ? event : null;
      },
      { signal },
    );
    canvas.addEventListener('pointermove', endDrag, { signal });
    canvas.addEventListener(
      'pointerup',
      (event) => {
        endDrag(event);
        if (press) picked(pick(event.clientX, event.clientY), event.shiftKey);
        press = null;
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
    return () => listening.abort();
  }, [viewport, scene]);

  useLayoutEffect(() => {
    if (!viewport || !scene) return;
    const { canvas } = viewport;
    canvas.style.cursor = cursor;
    const listening = new AbortController();
    const { signal } = listening;
    let frame = 0;
    const hover = (event: PointerEvent) => {
      if (event.buttons !== 0) return;
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(() => {
        const id = scene.pick(rayAt(viewport, event.clientX, event.clientY));
        canvas.style.cursor = cursor || (id === null ? '' : 'pointer');
        hovered(id);
      });
    };
    const leave = () => {
      cancelAnimationFrame(frame);
      hovered(null);
    };
    if (hovers) {
      canvas.addEventListener('pointermove', hover, { signal });
      canvas.addEventListener('pointerleave', leave, { signal });
    }
    return () => {
      listening.abort();
      cancelAnimationFrame(frame);
      canvas.style.cursor = '';
    };
  }, [viewport, scene, hovers, cursor]);
}

export const isNear = (
  one: Pick<PointerEvent, 'clientX' | 'clientY'>,
  other: Pick<PointerEvent, 'clientX' | 'clientY'>,
) => Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY) <= CLICK_TOLERANCE_PX;
