import './chrome.css';
import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { cn } from '../../../kit/cn';
import { hasMod } from '../../../kit/commands/command';
import { isWriting } from '../../../kit/commands/keys';
import { usePaletteDrag } from '../../kit/palettes';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { PanelProps } from '../editorTypes';

export interface CornerDialogProps extends PanelProps {
  readonly title: string;
  readonly className?: string;
  onClose(): void;
  readonly children: ReactNode;
}

/**
 * Beside it people go on working: it lies in a corner of the drawing, can be dragged away by its title, and leaves the
 * drawing its pointer and keys.
 */
export function CornerDialog({ command, title, className, onClose, children }: CornerDialogProps) {
  const dialog = useRef<HTMLDialogElement>(null);
  const { store } = useArchicad();
  const isInFront = useArchicadSelector(({ panels }) => panels.at(-1) === command);
  const place = useArchicadSelector(({ panels }) => panels.indexOf(command));
  const isAsked = useArchicadSelector(({ askedPanel }) => askedPanel === command);
  const bringToFront = () => isInFront || store.getState().raisePanel(command);
  useEffect(() => {
    if (!isAsked) return;
    dialog.current?.focus();
    // Whoever comes back to the tab wants the drawing.
    store.getState().raisePanel(command);
  }, [store, command, isAsked]);

  useEffect(() => {
    // A button that has just gone out of use would drop the keyboard, and the drawing pick it up.
    const { activeElement: focused } = document;
    if (focused?.matches(':disabled') && dialog.current?.contains(focused)) dialog.current.focus();
  });

  const corner = useDrawingCorner(dialog);
  /** Null in the corner. */
  const [movedTo, setMovedTo] = useState<{ readonly x: number; readonly y: number } | null>(null);
  const start = useRef({ x: 0, y: 0 });
  const onPointerDown = usePaletteDrag(
    (dx, dy) => setMovedTo({ x: start.current.x + dx, y: start.current.y + dy }),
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
        className,
      )}
      // However it was dragged, and whatever becomes of the window, its title can be reached.
      style={{
        zIndex: 50 + place,
        ...(movedTo
          ? {
              left: `clamp(0px, ${movedTo.x}px, 100vw - 160px)`,
              top: `clamp(0px, ${movedTo.y}px, 100dvh - 32px)`,
            }
          : corner),
      }}
      onFocus={bringToFront}
      onPointerDown={bringToFront}
      onKeyDown={(event) => {
        // Undo and the like are still for the project; letters here are no wish for a tool, except beside a list, which
        // they must not change.
        const isBesideList = event.target instanceof HTMLSelectElement && isWriting(event.nativeEvent);
        if (!hasMod(event) && !isBesideList) event.stopPropagation();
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

/** Distance in pixels from the edges of the drawing, and at least from those of the window. */
const MARGIN = 12;

/** Where the dialog stands until it is dragged: never over the chat, whose message field lies in the window's corner. */
function useDrawingCorner(dialog: RefObject<HTMLElement | null>) {
  const [corner, setCorner] = useState({ right: MARGIN, bottom: MARGIN });
  useLayoutEffect(() => {
    const drawing = dialog.current?.closest('[data-pane]')?.querySelector('[data-drawing]');
    if (!drawing) return;
    const place = () => {
      const { right, bottom } = drawing.getBoundingClientRect();
      const width = dialog.current?.offsetWidth ?? 0;
      setCorner({
        right: Math.max(
          MARGIN,
          Math.min(window.innerWidth - right, window.innerWidth - width - 2 * MARGIN) + MARGIN,
        ),
        bottom: window.innerHeight - bottom + MARGIN,
      });
    };
    const sizes = new ResizeObserver(place);
    for (const element of [drawing, document.body]) sizes.observe(element);
    place();
    return () => sizes.disconnect();
  }, [dialog]);
  return corner;
}
