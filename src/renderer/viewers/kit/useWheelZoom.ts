import { type RefObject, useEffect, useEffectEvent } from 'react';

const LINE_PX = 16;
const PAGE_PX = 100;
/** Maximum distance in pixels that counts for one event, which limits each step to a factor of about 1.3. */
const STEP_PX = 25;

function wheelZoomFactor({ deltaY, deltaMode }: Pick<WheelEvent, 'deltaY' | 'deltaMode'>): number {
  const pixels = deltaY * (deltaMode === 1 ? LINE_PX : deltaMode === 2 ? PAGE_PX : 1);
  return Math.exp(-Math.min(STEP_PX, Math.max(-STEP_PX, pixels)) * 0.01);
}

export type OnWheelZoom = (factor: number, point: { readonly x: number; readonly y: number }) => void;

/**
 * Handles zooming with the wheel while Control or Command is held. The point is relative to the top left
 * corner of the container.
 */
export function useWheelZoom(containerRef: RefObject<HTMLElement | null>, onZoom: OnWheelZoom): void {
  const zoom = useEffectEvent(onZoom);
  useEffect(() => {
    const container = containerRef.current;
    const onWheel = (event: WheelEvent) => {
      if (!event.ctrlKey && !event.metaKey) return;
      event.preventDefault();
      if (event.deltaY === 0 || !container) return;
      const { left, top } = container.getBoundingClientRect();
      zoom(wheelZoomFactor(event), { x: event.clientX - left, y: event.clientY - top });
    };
    container?.addEventListener('wheel', onWheel, { passive: false });
    return () => container?.removeEventListener('wheel', onWheel);
  }, [containerRef]);
}
