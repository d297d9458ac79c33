import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import type { KeptView } from './keptView';
import { type Point, pagesOf, placeAt, showPlace } from './pagePlace';
import { useWheelZoom } from './useWheelZoom';

export interface PageZoomOptions {
  readonly kept: KeptView;
  readonly min: number;
  readonly max: number;
  /** Returns the scale at which the pages fit the width of the view. The width is 0 until it is known. */
  readonly fitted: (width: number) => number;
  /**
   * Height in the view that stays in place when zooming without the pointer, from 0 for the top to 1 for the
   * bottom.
   */
  readonly still: number;
}

type Setting = Pick<KeptView, 'zoom' | 'fit'>;

/**
 * Zooms a column of pages, either by the user's choice or to fit the width, and keeps the position in the
 * document. The pages take their size from the CSS variable `--total-scale-factor`.
 */
export function usePageZoom(
  viewRef: RefObject<HTMLElement | null>,
  { kept, min, max, fitted, still }: PageZoomOptions,
) {
  const [{ zoom, fit }, setSetting] = useState<Setting>(kept);
  const width = useClientWidth(viewRef);
  const scale = fit ? fitted(width) : zoom;
  // Wheel events can arrive faster than the view is rendered, and must still add up.
  const latest = useRef(scale);
  const pointer = useRef<Point | null>(null);

  const set = (setting: Partial<Setting>) => {
    Object.assign(kept, setting);
    setSetting({ zoom: kept.zoom, fit: kept.fit });
  };
  const zoomTo = (wanted: number) => {
    // Large pages may fit only below the usual minimum.
    latest.current = Math.min(max, Math.max(Math.min(min, fitted(width)), wanted));
    set({ zoom: latest.current, fit: false });
  };
  useWheelZoom(viewRef, (factor, point) => {
    pointer.current = point;
    zoomTo(latest.current * factor);
  });

  useLayoutEffect(() => {
    const view = viewRef.current;
    if (!view) return;
    const point = pointer.current ?? { x: view.clientWidth / 2, y: view.clientHeight * still };
    // The space above the first page doesn't grow with the pages. Without this, a view that becomes narrower
    // and wider again would end further down.
    const staysAtTop = (fit || point.y === 0) && view.scrollTop === 0;
    pointer.current = null;
    latest.current = scale;
    const pages = pagesOf(view);
    const place = placeAt(view, pages, point);
    view.style.setProperty('--total-scale-factor', String(scale));
    showPlace(view, pages, place, point);
    if (staysAtTop) view.scrollTop = 0;
  }, [viewRef, scale, still, fit]);

  return { scale, fit, zoomTo, setFit: (wanted: boolean) => set({ fit: wanted }) };
}

function useClientWidth(ref: RefObject<HTMLElement | null>): number {
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return;
    const measure = () => setWidth(element.clientWidth);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [ref]);
  return width;
}
