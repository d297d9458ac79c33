import type { ComponentProps } from 'react';
import { PopoverContent } from '../../../kit/Popover';

/** Somebody who clicks goes on writing; somebody who came with the keyboard moves through what opens. */
function stayInText(event: Event): void {
  if (document.activeElement?.role === 'textbox') event.preventDefault();
}

/** What a button under the message opens. */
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
