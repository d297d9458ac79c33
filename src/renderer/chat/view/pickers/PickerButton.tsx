import type { ComponentProps } from 'react';
import { PopoverTrigger } from '../../../kit/menus/Popover';

/** A button below the message that shows a setting and opens its options. The text keeps the focus. */
export function PickerButton(props: ComponentProps<typeof PopoverTrigger>) {
  return (
    <PopoverTrigger
      className="group/picker flex h-7 min-w-0 items-center gap-1 rounded-md px-1.5 text-ink-2 text-sm transition-colors hover:bg-hover hover:text-ink disabled:pointer-events-none disabled:opacity-40 data-[state=open]:bg-pressed data-[state=open]:text-ink [&_svg]:size-3.5 [&_svg]:shrink-0"
      onMouseDown={(event) => event.preventDefault()}
      {...props}
    />
  );
}
