import { type RefObject, useEffect, useState } from 'react';
import type { PageRegion, PageSize } from './worker/calls';

const SETTLED_MS = 140;
/** Margin that is drawn beyond each edge of the view, as a share of the view's size. */
const MARGIN = 0.25;

export interface RegionOptions {
  readonly size: PageSize;
  readonly density: number;
  readonly wanted: boolean;
}

/** Returns the visible region of a page, or null if it isn't wanted. Updated when scrolling has stopped. */
export function useRegionInView(
  sheetRef: RefObject<HTMLElement | null>,
  viewRef: RefObject<HTMLElement | null>,
  { size, density, wanted }: RegionOptions,
): PageRegion | null {
  const [region, setRegion] = useState<PageRegion | null>(null);
  useEffect(() => {
    const sheet = sheetRef.current;
    const view = viewRef.current;
    if (!wanted || !sheet || !view) return;
    const find = () =>
      regionInView(sheet.getBoundingClientRect(), view.getBoundingClientRect(), size, density);
    setRegion(find());
    let timer: number | undefined;
    const onScroll = () => {
      clearTimeout(timer);
      timer = window.setTimeout(() => setRegion(find()), SETTLED_MS);
    };
    view.addEventListener('scroll', onScroll, { passive: true });
    return () => {
      clearTimeout(timer);
      view.removeEventListener('scroll', onScroll);
    };
  }, [sheetRef, viewRef, size, density, wanted]);
  return wanted ? region : null;
}

type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;

/** Returns the visible region in points, aligned to device pixels. */
export function regionInView(sheet: Box, view: Box, size: PageSize, density: number): PageRegion | null {
  const points = size.width / sheet.width;
  const span = (start: number, length: number, end: number): readonly [number, number] => {
    const from = Math.max(0, (start - length * MARGIN) * points);
    const to = Math.min(end, (start + length * (1 + MARGIN)) * points);
    return [Math.floor(from * density) / density, Math.floor(to * density) / density];
  };
  const [left, right] = span(view.left - sheet.left, view.width, size.width);
  const [top, bottom] = span(view.top - sheet.top, view.height, size.height);
  if (right <= left || bottom <= top) return null;
  return { x: left, y: top, width: right - left, height: bottom - top };
}
