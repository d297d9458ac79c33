import { Check, ChevronRight } from 'lucide-react';
import { DropdownMenu as Base } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from '../cn';

export const DropdownMenu = Base.Root;
export const DropdownMenuTrigger = Base.Trigger;
export const DropdownMenuSub = Base.Sub;

const SURFACE = cn(
  'pop z-140 min-w-32 rounded-lg border border-line bg-raised p-1 text-ink shadow-md',
  // While the menu fades out, hovering over its items would take the focus from what the chosen item has
  // opened.
  'data-[state=closed]:pointer-events-none',
);

const ITEM = cn(
  'relative flex min-h-row cursor-default items-center gap-2 rounded-sm px-2 py-1 text-base outline-none',
  'focus:bg-hover data-[state=open]:bg-hover data-disabled:pointer-events-none data-disabled:opacity-50',
  "[&_svg]:shrink-0 [&_svg:not([class*='size-'])]:size-4 [&_svg:not([class*='text-'])]:text-ink-3",
);

export function DropdownMenuContent({
  className,
  sideOffset = 4,
  onCloseAutoFocus,
  ...rest
}: ComponentProps<typeof Base.Content>) {
  return (
    <Base.Portal container={document.fullscreenElement}>
      <Base.Content
        data-slot="dropdown-menu-content"
        onCloseAutoFocus={(event) => {
          onCloseAutoFocus?.(event);
          // By the time the menu has faded out, the user may be typing in what it has opened, and must not
          // lose the focus.
          if (document.activeElement !== document.body) event.preventDefault();
        }}
        sideOffset={sideOffset}
        collisionPadding={8}
        className={cn(
          SURFACE,
          'max-h-(--radix-dropdown-menu-content-available-height) overflow-y-auto overflow-x-hidden',
          className,
        )}
        {...rest}
      />
    </Base.Portal>
  );
}

interface ItemLook {
  readonly inset?: boolean;
}

export interface DropdownMenuItemProps extends ComponentProps<typeof Base.Item>, ItemLook {
  readonly variant?: 'default' | 'destructive';
}

export function DropdownMenuItem({ className, inset, variant = 'default', ...rest }: DropdownMenuItemProps) {
  return (
    <Base.Item
      data-slot="dropdown-menu-item"
      data-variant={variant}
      className={cn(
        ITEM,
        inset && 'pl-8',
        variant === 'destructive' && 'text-danger focus:bg-danger-soft [&_svg]:text-current!',
        className,
      )}
      {...rest}
    />
  );
}

export function DropdownMenuCheckboxItem({
  className,
  children,
  ...rest
}: ComponentProps<typeof Base.CheckboxItem>) {
  return (
    <Base.CheckboxItem
      data-slot="dropdown-menu-checkbox-item"
      className={cn(ITEM, 'pl-8', className)}
      {...rest}
    >
      <Base.ItemIndicator className="absolute left-2 flex">
        <Check />
      </Base.ItemIndicator>
      {children}
    </Base.CheckboxItem>
  );
}

export function DropdownMenuLabel({
  className,
  inset,
  ...rest
}: ComponentProps<typeof Base.Label> & ItemLook) {
  return (
    <Base.Label
      data-slot="dropdown-menu-label"
      className={cn('px-2 py-1 text-ink-3 text-xs', inset && 'pl-8', className)}
      {...rest}
    />
  );
}

export function DropdownMenuSeparator({ className, ...rest }: ComponentProps<typeof Base.Separator>) {
  return (
    <Base.Separator
      data-slot="dropdown-menu-separator"
      className={cn('-mx-1 my-1 h-px bg-line', className)}
      {...rest}
    />
  );
}

export function DropdownMenuSubTrigger({
  className,
  inset,
  children,
  ...rest
}: ComponentProps<typeof Base.SubTrigger> & ItemLook) {
  return (
    <Base.SubTrigger
      data-slot="dropdown-menu-sub-trigger"
      className={cn(ITEM, inset && 'pl-8', className)}
      {...rest}
    >
      {children}
      <ChevronRight className="ml-auto size-3.5" />
    </Base.SubTrigger>
  );
}

export function DropdownMenuSubContent({ className, ...rest }: ComponentProps<typeof Base.SubContent>) {
  return (
    <Base.Portal container={document.fullscreenElement}>
      <Base.SubContent
        data-slot="dropdown-menu-sub-content"
        sideOffset={4}
        collisionPadding={8}
        className={cn(SURFACE, className)}
        {...rest}
      />
    </Base.Portal>
  );
}
