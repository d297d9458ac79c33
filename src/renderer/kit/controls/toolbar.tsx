import type { ComponentProps } from 'react';
import { cn } from '../cn';
import { scrollSideways } from '../scrollSideways';
import { Hint } from './Tooltip';

/** The outer column of a viewer, with its toolbar above its content. */
export function ViewerFrame({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={cn('flex h-full min-h-0 min-w-0 flex-col', className)} {...rest} />;
}

export function ViewerToolbar({ className, ...rest }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="viewer-toolbar"
      className={cn(
        // On a narrow or zoomed page the toolbar scrolls, so that its buttons don't overlap.
        'flex h-toolbar shrink-0 items-center gap-1 overflow-x-auto whitespace-nowrap border-line border-b px-1.5 text-ink-2 text-sm [scrollbar-width:none]',
        className,
      )}
      onWheel={scrollSideways}
      {...rest}
    />
  );
}

export function ToolbarSeparator({ className }: { readonly className?: string }) {
  return <span aria-hidden="true" className={cn('mx-1 h-4 w-px shrink-0 bg-line-strong', className)} />;
}

/** Moves the elements after it to the right end. */
export function ToolbarSpacer({ className }: { readonly className?: string }) {
  return <span aria-hidden="true" className={cn('flex-1', className)} />;
}

export interface ToolbarIconButtonProps extends ComponentProps<'button'> {
  readonly active?: boolean;
}

export function ToolbarIconButton({ active, className, ...rest }: ToolbarIconButtonProps) {
  return (
    <button
      type="button"
      aria-pressed={active}
      className={cn(
        'inline-flex size-7 shrink-0 items-center justify-center rounded-md text-ink-2 transition-colors',
        'hover:bg-hover hover:text-ink active:bg-pressed disabled:pointer-events-none disabled:opacity-40',
        "[&_svg:not([class*='size-'])]:size-4",
        active && 'bg-pressed text-ink hover:bg-pressed',
        className,
      )}
      {...rest}
    />
  );
}

export interface ToolbarToolProps extends ToolbarIconButtonProps {
  /** Accessible name, also shown as the tooltip. */
  readonly label: string;
}

export function ToolbarTool({ label, ...rest }: ToolbarToolProps) {
  return (
    <Hint content={label} side="bottom">
      <ToolbarIconButton aria-label={label} {...rest} />
    </Hint>
  );
}
