import type { ComponentProps } from 'react';
import { PopoverContent } from '../../../kit/menus/Popover';

/**
 * Keeps the focus in the text after a click. If the button was used by keyboard, the focus moves into the
 * popover.
 */
function stayInText(event: Event): void {
  if (document.activeElement?.role === 'textbox') event.preventDefault();
}

/** The popover of a button below the message. */
export function PickerPopover(props: ComponentProps<typeof PopoverContent>) {
  return (
    <PopoverContent
      side="top"
      sideOffset={6}
      onMouseDown={(event) => event.preventDefault()}
      onOpenAutoFocus={stayInText}
      onCloseAutoFocus={stayInText}
      {...props}
    />
  );
}
