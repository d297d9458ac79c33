import { useEffect, useRef } from 'react';
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from './Menu';
import { MenuEntries, type MenuEntry } from './MenuEntries';

export interface ContextMenuProps {
  /** Position in the window in pixels. */
  readonly x: number;
  readonly y: number;
  readonly entries: readonly MenuEntry[];
  /**
   * Called when the menu should be removed. `isDone` is true if the user chose an entry or pressed Escape:
   * the focus then returns to the owner. Otherwise it stays where the user has moved it.
   */
  onClose(isDone: boolean): void;
}

export function ContextMenu({ x, y, entries, onClose }: ContextMenuProps) {
  const isDone = useRef(true);

  useEffect(() => {
    const leave = ({ target }: Event) => {
      if (!(target instanceof Element && target.closest('[role=menu]'))) onClose(false);
    };
    // Added in the next frame, because the click that opens the menu may scroll its row into view.
    const frame = requestAnimationFrame(() => {
      window.addEventListener('scroll', leave, { capture: true });
      window.addEventListener('resize', leave);
    });
    return () => {
      cancelAnimationFrame(frame);
      window.removeEventListener('scroll', leave, { capture: true });
      window.removeEventListener('resize', leave);
    };
  }, [onClose]);

  return (
    <DropdownMenu open modal={false} onOpenChange={() => onClose(isDone.current)}>
      <DropdownMenuTrigger asChild>
        <span className="fixed" style={{ left: x, top: y }} />
      </DropdownMenuTrigger>
      <DropdownMenuContent
        loop
        align="start"
        sideOffset={0}
        collisionStrategy="shift"
        sticky="always"
        className="min-w-53"
        onInteractOutside={() => {
          isDone.current = false;
        }}
        onContextMenu={(event) => event.preventDefault()}
      >
        <MenuEntries entries={entries} />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
