import { useEffect, useRef } from 'react';
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from './Menu';
import { MenuEntries, type MenuEntry } from './MenuEntries';

export interface ContextMenuProps {
  /** Where it opens, in the window. */
  readonly x: number;
  readonly y: number;
  readonly entries: readonly MenuEntry[];
  /** The owner takes the menu away, and the focus back unless the user `wentElsewhere`. */
  onClose(wentElsewhere: boolean): void;
}

export function ContextMenu({ x, y, entries, onClose }: ContextMenuProps) {
  const wentElsewhere = useRef(false);

  useEffect(() => {
    const leave = ({ target }: Event) => {
      if (!(target instanceof Element && target.closest('[role=menu]'))) onClose(true);
    };
    // From the next frame on: the click that opens the menu may itself scroll its row into view.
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
    <DropdownMenu open modal={false} onOpenChange={() => onClose(wentElsewhere.current)}>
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
          wentElsewhere.current = true;
        }}
        onContextMenu={(event) => event.preventDefault()}
      >
        <MenuEntries entries={entries} />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
