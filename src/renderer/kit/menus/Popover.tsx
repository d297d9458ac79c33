import { Popover as Base } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '../cn';

export const Popover = Base.Root;
export const PopoverTrigger = Base.Trigger;
export const PopoverAnchor = Base.Anchor;
export const PopoverClose = Base.Close;

export function PopoverContent({ className, sideOffset = 4, ...rest }: ComponentProps<typeof Base.Content>) {
  return (
    <Base.Portal>
      <Base.Content
        data-slot="popover-content"
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(
          'pop z-140 max-h-(--radix-popover-content-available-height) w-72 overflow-y-auto rounded-lg border border-line bg-raised p-3 text-ink shadow-md',
          // A click on what is below must not choose anything while the popover fades out.
          'data-[state=closed]:pointer-events-none',
          className,
        )}
        {...rest}
      />
    </Base.Portal>
  );
}
