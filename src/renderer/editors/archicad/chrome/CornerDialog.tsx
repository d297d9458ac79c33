import './chrome.css';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { cn } from '../../../kit/cn';
import { hasMod } from '../../../kit/commands/command';
import { usePaletteDrag } from '../../kit/palettes';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { CornerDialogId } from '../editorTypes';

export interface CornerDialogProps {
  readonly id: CornerDialogId;
  readonly title: string;
  readonly className?: string;
  onClose(): void;
  readonly children: ReactNode;
}

/**
 * Beside it people go on working: it lies in the window's corner, can be dragged away by its title, and leaves the
 * drawing its pointer and keys.
 */
export function CornerDialog({ id, title, className, onClose, children }: CornerDialogProps) {
  const dialog = useRef<HTMLDialogElement>(null);
  const { store } = useArchicad();
  const isInFront = useArchicadSelector(({ cornerDialog }) => cornerDialog?.id === id);
  const isAsked = useArchicadSelector(({ cornerDialog }) => isInFront && cornerDialog?.isAsked);
  const bringToFront = () => isInFront || store.setState({ cornerDialog: { id, isAsked: false } });
  useEffect(() => {
    if (!isAsked) return;
    dialog.current?.focus();
    // Whoever comes back to the tab wants the drawing.
    store.setState({ cornerDialog: { id, isAsked: false } });
  }, [store, id, isAsked]);

  useEffect(() => {
    // A button that has just gone out of use would drop the keyboard, and the drawing pick it up.
    const { activeElement: focused } = document;
    if (focused?.matches(':disabled') && dialog.current?.contains(focused)) dialog.current.focus();
  });

  /** Null in the corner. */
  const [place, setPlace] = useState<{ readonly x: number; readonly y: number } | null>(null);
  const start = useRef({ x: 0, y: 0 });
  const onPointerDown = usePaletteDrag(
    (dx, dy) => setPlace({ x: start.current.x + dx, y: start.current.y + dy }),
    () => {},
  );
  return (
    <dialog
      ref={dialog}
      open
      tabIndex={-1}
      aria-label={title}
      className={cn(
        'ac-chrome fixed inset-auto flex max-h-[calc(100dvh-4rem)] max-w-[calc(100vw-1.5rem)] flex-col',
        'overflow-hidden rounded-[11px] border border-(--ac-edge) bg-(--ac-bar) text-sm shadow-md outline-none',
        isInFront ? 'z-51' : 'z-50',
        className,
      )}
      // However it was dragged, and whatever becomes of the window, its title can be reached.
      style={
        place
          ? {
              left: `clamp(0px, ${place.x}px, 100vw - 160px)`,
              top: `clamp(0px, ${place.y}px, 100dvh - 32px)`,
            }
          : { right: 12, bottom: 40 }
      }
      onFocus={bringToFront}
      onPointerDown={bringToFront}
      onKeyDown={(event) => {
        // Undo and the like are still for the project; letters here are no wish for a tool.
        if (!hasMod(event)) event.stopPropagation();
        if (event.key === 'Escape' && !event.defaultPrevented) onClose();
      }}
    >
      <div
        className="flex h-8 shrink-0 cursor-move touch-none items-center border-(--ac-separator) border-b bg-(--ac-title) px-3"
        onPointerDown={(event) => {
          const box = dialog.current?.getBoundingClientRect();
          if (box) start.current = { x: box.left, y: box.top };
          onPointerDown(event);
        }}
      >
        <h2 className="min-w-0 truncate font-semibold text-base">{title}</h2>
      </div>
      {children}
    </dialog>
  );
}
