import type { PointerEvent as ReactPointerEvent } from 'react';
import { useCallback, useState } from 'react';
import { cn } from '../../kit/cn';

export type PointerDown = (event: ReactPointerEvent<HTMLElement>) => void;

/** Tells how far the pointer has gone since it was pressed on a handle. */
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
  /** How large its palette is. */
  readonly size: number;
  /** "horizontal" between one palette and the next below it. */
  readonly orientation?: 'vertical' | 'horizontal';
  readonly className?: string;
  readonly onPointerDown: PointerDown;
  /** By how much an arrow key moves it, to the right or down. */
  onStep(by: number): void;
}

const KEY_STEP = 16;

/** The line beside a palette, by which its size can be dragged. */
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
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved, and this one can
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

/** The width of an element, told anew whenever it changes; 0 until it is known. */
export function useWidth(): readonly [
  ref: (element: HTMLElement | null) => (() => void) | undefined,
  width: number,
] {
  const [width, setWidth] = useState(0);
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return;
    const observer = new ResizeObserver(() => setWidth(element.clientWidth));
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return [ref, width];
}
