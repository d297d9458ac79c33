import { type PointerEvent, type RefObject, useCallback, useEffect, useRef, useState } from 'react';

export interface PanZoomTransform {
  /** Layout pixels for each pixel of the content. */
  readonly scale: number;
  /** Offset of the content from the centre of the container, in pixels. */
  readonly x: number;
  readonly y: number;
}

export interface PanZoomOptions {
  readonly minScale?: number;
  readonly maxScale?: number;
  /** Space in pixels on every side when the content is fitted. */
  readonly fitPadding?: number;
  /** Maximum scale when the content is fitted. With 1, small content is not enlarged. */
  readonly fitMax?: number;
}

interface ContentSize {
  readonly w: number;
  readonly h: number;
}

const AT_REST: PanZoomTransform = { scale: 1, x: 0, y: 0 };

/**
 * Changes the scale while the content below `point` stays in place. The point is relative to the centre of
 * the container.
 */
function zoomedAbout(
  { scale, x, y }: PanZoomTransform,
  newScale: number,
  point: { readonly x: number; readonly y: number },
): PanZoomTransform {
  const ratio = newScale / scale;
  return { scale: newScale, x: point.x - (point.x - x) * ratio, y: point.y - (point.y - y) * ratio };
}

/** Lets the user drag content with the primary button and zoom it with the wheel. */
export function usePanZoom(
  containerRef: RefObject<HTMLElement | null>,
  { minScale = 0.05, maxScale = 32, fitPadding = 24, fitMax = 1 }: PanZoomOptions = {},
) {
  const [transform, setTransform] = useState(AT_REST);
  const [dragging, setDragging] = useState(false);
  /** The content that was fitted last, and the resulting transform. */
  const fitted = useRef<{ readonly size: ContentSize; readonly transform: PanZoomTransform } | null>(null);
  const grip = useRef<{ readonly pointer: number; readonly dx: number; readonly dy: number } | null>(null);

  const zoomAt = useCallback(
    (factor: number, clientX?: number, clientY?: number) => {
      const box = containerRef.current?.getBoundingClientRect();
      const hasPoint = box && clientX !== undefined && clientY !== undefined;
      const point = hasPoint
        ? { x: clientX - box.left - box.width / 2, y: clientY - box.top - box.height / 2 }
        : { x: 0, y: 0 };
      setTransform((now) => {
        const scale = Math.min(maxScale, Math.max(minScale, now.scale * factor));
        return scale === now.scale ? now : zoomedAbout(now, scale, point);
      });
    },
    [containerRef, minScale, maxScale],
  );

  const fitToView = useCallback(
    (size: ContentSize | null | undefined) => {
      const container = containerRef.current;
      if (!container || !size || size.w < 1 || size.h < 1) return;
      const room = (length: number) => Math.max(1, length - 2 * fitPadding);
      const fitting = Math.min(room(container.clientWidth) / size.w, room(container.clientHeight) / size.h);
      const next = { scale: Math.min(fitMax, fitting), x: 0, y: 0 };
      fitted.current = { size, transform: next };
      setTransform(next);
    },
    [containerRef, fitPadding, fitMax],
  );

  const isFitted = fitted.current?.transform === transform;
  useEffect(() => {
    const container = containerRef.current;
    if (!container || !isFitted) return;
    // Content that hasn't been moved since it was fitted is fitted again when the container is resized.
    const observer = new ResizeObserver(() => fitToView(fitted.current?.size));
    observer.observe(container);
    return () => observer.disconnect();
  }, [containerRef, isFitted, fitToView]);

  useEffect(() => {
    const container = containerRef.current;
    const onWheel = (event: WheelEvent) => {
      event.preventDefault();
      zoomAt(Math.exp(-event.deltaY * 0.0015), event.clientX, event.clientY);
    };
    // React's own wheel listeners are passive, so they can't keep the page from scrolling.
    container?.addEventListener('wheel', onWheel, { passive: false });
    return () => container?.removeEventListener('wheel', onWheel);
  }, [containerRef, zoomAt]);

  const release = (event: PointerEvent<HTMLElement>) => {
    if (grip.current?.pointer !== event.pointerId) return;
    grip.current = null;
    setDragging(false);
  };

  return {
    transform,
    setTransform,
    zoomAt,
    fitToView,
    isFitted,
    reset: useCallback(() => setTransform(AT_REST), []),
    dragging,
    handlers: {
      onPointerDown(event: PointerEvent<HTMLElement>) {
        if (event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        grip.current = {
          pointer: event.pointerId,
          dx: transform.x - event.clientX,
          dy: transform.y - event.clientY,
        };
        setDragging(true);
      },
      onPointerMove({ pointerId, clientX, clientY }: PointerEvent<HTMLElement>) {
        const held = grip.current;
        if (held?.pointer !== pointerId) return;
        setTransform((now) => ({ ...now, x: clientX + held.dx, y: clientY + held.dy }));
      },
      // The browser releases the pointer capture itself.
      onPointerUp: release,
      onPointerCancel: release,
    },
  };
}
