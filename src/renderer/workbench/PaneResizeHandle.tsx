import { type KeyboardEvent, useRef } from 'react';
import { PANE_WIDTHS, type PaneSide } from '../app/layout/LayoutStore';
import { cn } from '../kit/cn';

const KEY_STEP = 16;

const LABELS: Readonly<Record<PaneSide, string>> = { left: 'Resize explorer', right: 'Resize chat' };

export interface PaneResizeHandleProps {
  readonly side: PaneSide;
  readonly width: number;
  readonly defaultWidth: number;
  /** Called with any width. The store limits it. */
  onResize(width: number): void;
  onCommit(): void;
}

export function PaneResizeHandle({ side, width, defaultWidth, onResize, onCommit }: PaneResizeHandleProps) {
  const start = useRef<{ readonly x: number; readonly width: number } | null>(null);
  const direction = side === 'left' ? 1 : -1;

  function onKeyDown(event: KeyboardEvent) {
    const step = { ArrowRight: KEY_STEP, ArrowLeft: -KEY_STEP }[event.key];
    if (step === undefined) return;
    event.preventDefault();
    onResize(width + step * direction);
    onCommit();
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved, but this handle can.
    <div
      role="separator"
      tabIndex={0}
      aria-label={LABELS[side]}
      aria-orientation="vertical"
      aria-valuenow={width}
      aria-valuemin={PANE_WIDTHS[side].min}
      aria-valuemax={PANE_WIDTHS[side].max}
      className={cn(
        'absolute inset-y-0 z-10 w-1.5 cursor-col-resize touch-none [app-region:no-drag]',
        'after:absolute after:inset-y-0 after:left-[2px] after:w-0.5 after:bg-accent after:opacity-0 after:transition-opacity',
        'hover:after:opacity-60 hover:after:delay-100 active:after:opacity-100',
        side === 'left' ? '-right-[3px]' : '-left-[3px]',
      )}
      onKeyDown={onKeyDown}
      onDoubleClick={() => {
        onResize(defaultWidth);
        onCommit();
      }}
      onPointerDown={(event) => {
        start.current = { x: event.clientX, width };
        event.currentTarget.setPointerCapture(event.pointerId);
      }}
      onPointerMove={(event) => {
        if (start.current) onResize(start.current.width + (event.clientX - start.current.x) * direction);
      }}
      onLostPointerCapture={() => {
        start.current = null;
        onCommit();
      }}
    />
  );
}
