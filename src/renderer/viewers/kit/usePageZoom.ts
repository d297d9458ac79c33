import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import type { KeptView } from './keptView';
import { type Point, pagesOf, placeAt, showPlace } from './pagePlace';
import { useWheelZoom } from './useWheelZoom';

export interface PageZoomOptions {
  readonly kept: KeptView;
  readonly min: number;
  readonly max: number;
  /** The scale that fits the pages into the width of the view, which is 0 until it is known. */
  readonly fitted: (width: number) => number;
  /** Which height of the view stays in place when no pointer tells: 0 its top, 0.5 its middle. */
  readonly still: number;
}

type Setting = Pick<KeptView, 'zoom' | 'fit'>;

/**
 * Zooms a column of pages, by hand or with the width of the view, and keeps the place. The pages take their
 * size from the style variable `--total-scale-factor`.
 */
export function usePageZoom(
  viewRef: RefObject<HTMLElement | null>,
  { kept, min, max, fitted, still }: PageZoomOptions,
) {
  const [{ zoom, fit }, setSetting] = useState<Setting>(kept);
  const width = useClientWidth(viewRef);
  const scale = fit ? fitted(width) : zoom;
  // Wheel steps can come faster than the view is drawn, and still add up.
  const latest = useRef(scale);
  const pointer = useRef<Point | null>(null);

  const set = (setting: Partial<Setting>) => {
    Object.assign(kept, setting);
    setSetting({ zoom: kept.zoom, fit: kept.fit });
  };
  const zoomTo = (wanted: number) => {
    latest.current = Math.min(max, Math.max(min, wanted));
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
    // The space above the first page doesn't grow with the pages, and a view that got narrower and wide again
    // would end further down.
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
