import type { PointerEvent as ReactPointerEvent } from 'react';
import { useCallback, useLayoutEffect, useRef, useState } from 'react';
import { cn } from '../../kit/cn';

export type PointerDown = (event: ReactPointerEvent<HTMLElement>) => void;

/**
 * Returns a handler for pressing a handle. `onMove` is called with the distance that the pointer has moved
 * since.
 */
export function usePaletteDrag(
  onMove: (dx: number, dy: number, event: PointerEvent) => void,
  onEnd: () => void,
): PointerDown {
  return (press) => {
    press.preventDefault();
    const { currentTarget: handle, pointerId, clientX, clientY } = press;
    handle.setPointerCapture(pointerId);
    const move = (event: PointerEvent) => onMove(event.clientX - clientX, event.clientY - clientY, event);
    const end = () => {
      handle.removeEventListener('pointermove', move);
      handle.removeEventListener('pointerup', end);
      handle.removeEventListener('pointercancel', end);
      onEnd();
    };
    handle.addEventListener('pointermove', move);
    handle.addEventListener('pointerup', end);
    handle.addEventListener('pointercancel', end);
  };
}

export interface PaletteSplitterProps {
  readonly label: string;
  /** Size of the palette, for screen readers. */
  readonly size: number;
  /** "horizontal" for a splitter between two palettes, one above the other. */
  readonly orientation?: 'vertical' | 'horizontal';
  readonly className?: string;
  readonly onPointerDown: PointerDown;
  /** Called with the distance in pixels when an arrow key moves the splitter. */
  onStep(by: number): void;
}

const KEY_STEP = 16;

/** Line beside a palette that can be dragged to resize it. */
export function PaletteSplitter({
  label,
  size,
  orientation = 'vertical',
  className,
  onPointerDown,
  onStep,
}: PaletteSplitterProps) {
  const isUpright = orientation === 'vertical';
  return (
    // biome-ignore lint/a11y/useSemanticElements: an <hr> is static, but this separator can be moved
    <div
      role="separator"
      tabIndex={0}
      aria-label={label}
      aria-orientation={orientation}
      aria-valuenow={size}
      className={cn(
        'relative z-10 shrink-0 touch-none before:absolute',
        isUpright
          ? 'w-px cursor-col-resize before:inset-y-0 before:-inset-x-[3px]'
          : 'h-px cursor-row-resize before:inset-x-0 before:-inset-y-[3px]',
        className,
      )}
      onPointerDown={onPointerDown}
      onKeyDown={(event) => {
        const [less, more] = isUpright ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown'];
        if (event.key !== less && event.key !== more) return;
        event.preventDefault();
        onStep(event.key === more ? KEY_STEP : -KEY_STEP);
      }}
    />
  );
}

/**
 * Returns the width of an element and updates it when it changes. The width is 0 until it has been measured.
 */
export function useWidth(): readonly [
  ref: (element: HTMLElement | null) => (() => void) | undefined,
  width: number,
] {
  const [width, setWidth] = useState(0);
  const measured = useRef<HTMLElement>(null);
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return;
    measured.current = element;
    const observer = new ResizeObserver(() => setWidth(element.clientWidth));
    observer.observe(element);
    return () => {
      measured.current = null;
      observer.disconnect();
    };
  }, []);
  // The observer reports after the browser has painted, so buttons would be visible in a wrong place first.
  useLayoutEffect(() => {
    if (measured.current) setWidth(measured.current.clientWidth);
  });
  return [ref, width];
}
