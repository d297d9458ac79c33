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
 * Dialog that doesn't block the drawing: it lies in a corner, can be dragged by its title, and leaves pointer
 * and keys to the drawing.
 */
export function CornerDialog({ command, title, className, onClose, children }: CornerDialogProps) {
  const dialog = useRef<HTMLDialogElement>(null);
  const { store } = useArchicad();
  const isInFront = useArchicadSelector(({ panels }) => panels.at(-1) === command);
  const place = useArchicadSelector(({ panels }) => panels.indexOf(command));
  const isAsked = useArchicadSelector(({ panelToFocus }) => panelToFocus === command);
  const bringToFront = () => isInFront || store.getState().raisePanel(command);
  useEffect(() => {
    if (!isAsked) return;
    dialog.current?.focus();
    // Clears the focus request, so that the drawing has the focus when the user returns to this tab.
    store.getState().raisePanel(command);
  }, [store, command, isAsked]);

  useEffect(() => {
    // A focused button that becomes disabled loses the focus, and its keys would go to the drawing.
    const { activeElement: focused } = document;
    if (focused?.matches(':disabled') && dialog.current?.contains(focused)) dialog.current.focus();
  });

  const corner = useDrawingCorner(dialog);
  /** Null while the dialog is in its corner. */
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
      // Keeps the title within reach, wherever it was dragged and however small the window gets.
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
        // Shortcuts such as Undo still reach the project, but plain letters must not select a tool. Only
        // letters typed on a `select` element are passed on, which keeps them from changing its value.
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

/** Distance in px from the edges of the drawing; minimum distance from the edges of the window. */
const MARGIN = 12;

/**
 * Returns the position of the dialog until it is dragged. It never covers the chat, whose message field is in
 * the corner of the window.
 */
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
