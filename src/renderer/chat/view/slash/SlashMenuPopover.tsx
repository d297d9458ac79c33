import type { ReactNode } from 'react';
import { Popover, PopoverAnchor } from '../../../kit/menus/Popover';
import { PickerPopover } from '../pickers/PickerPopover';
import { CommandHitList } from './CommandHitList';
import type { SlashMenu } from './useSlashMenu';

export interface SlashMenuPopoverProps {
  readonly menu: SlashMenu;
  readonly side: 'top' | 'bottom';
  /** The element that the menu is placed beside and must not cover. */
  readonly children: ReactNode;
}

export function SlashMenuPopover({ menu, side, children }: SlashMenuPopoverProps) {
  return (
    <Popover open={menu.open}>
      <PopoverAnchor asChild>{children}</PopoverAnchor>
      {/* Removed at once when it closes, because it would fade out empty. */}
      {menu.open && (
        <PickerPopover
          role="presentation"
          side={side}
          align="start"
          className="@container w-(--radix-popover-trigger-width) p-0"
        >
          <CommandHitList menu={menu} />
        </PickerPopover>
      )}
    </Popover>
  );
}
