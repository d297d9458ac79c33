import './chrome.css';
import { Tabs } from 'radix-ui';
import type { ComponentProps, ReactNode } from 'react';
import { cn } from '../../../kit/cn';
import { DialogContent, type DialogContentProps, DialogTitle } from '../../../kit/dialogs/Dialog';

/**
 * Surface of every dialog in the editor, for use inside `Dialog`. The drawing behind it isn't dimmed, because
 * users compare their settings with it.
 */
export function ArchicadDialog({ className, showCloseButton = false, ...rest }: DialogContentProps) {
  return (
    <DialogContent
      showCloseButton={showCloseButton}
      overlayClassName="bg-transparent!"
      className={cn(
        'ac-chrome flex flex-col gap-0 overflow-hidden rounded-[11px] border border-(--ac-edge) bg-(--ac-bar) p-0 text-sm shadow-md',
        className,
      )}
      {...rest}
    />
  );
}

export interface DialogTitleBarProps {
  readonly title: ReactNode;
  /** Shown after the title. */
  readonly children?: ReactNode;
}

export function DialogTitleBar({ title, children }: DialogTitleBarProps) {
  return (
    <div className="flex h-8 shrink-0 items-center gap-2 border-(--ac-separator) border-b bg-(--ac-title) px-3">
      <DialogTitle className="min-w-0 truncate font-semibold text-base">{title}</DialogTitle>
      {children}
    </div>
  );
}

export interface DialogTabListProps {
  readonly tabs: readonly { readonly id: string; readonly label: string }[];
  readonly className?: string;
}

/** Must be inside the `Tabs.Root` that contains the tabs. */
export function DialogTabList({ tabs, className }: DialogTabListProps) {
  return (
    <Tabs.List className={cn('flex shrink-0 gap-1 border-(--ac-separator) border-b px-3', className)}>
      {tabs.map(({ id, label }) => (
        <Tabs.Trigger
          key={id}
          value={id}
          className={cn(
            'focus-inset h-7 rounded-t-[5px] border-transparent border-b-2 px-2.5 text-(--ac-text-2) hover:text-(--ac-text)',
            'data-[state=active]:border-(--ac-accent) data-[state=active]:text-(--ac-text)',
          )}
        >
          {label}
        </Tabs.Trigger>
      ))}
    </Tabs.List>
  );
}

export function DialogFooter({ className, ...rest }: ComponentProps<'div'>) {
  return (
    <div
      className={cn(
        'mx-3 flex shrink-0 items-center justify-end gap-2 border-(--ac-separator) border-t py-2.5',
        className,
      )}
      {...rest}
    />
  );
}

export interface DialogButtonProps extends ComponentProps<'button'> {
  /** Takes precedence over `destructive`. */
  readonly primary?: boolean;
  readonly destructive?: boolean;
}

export function DialogButton({ primary, destructive, className, ...rest }: DialogButtonProps) {
  return (
    <button
      {...rest}
      type="button"
      className={cn(
        'inline-flex h-[22px] min-w-[90px] shrink-0 items-center justify-center rounded-[6px] px-3 text-sm transition-[background-color,filter]',
        'focus-visible:outline-(--ac-focus) disabled:pointer-events-none disabled:opacity-50',
        primary
          ? 'bg-(--ac-ok) text-white hover:brightness-115'
          : destructive
            ? 'bg-(--ac-red-fill) text-white hover:brightness-115'
            : 'bg-(--ac-button) hover:bg-(--ac-open)',
        className,
      )}
    />
  );
}

export interface OkCancelFooterProps {
  readonly okDisabled?: boolean;
  onCancel(): void;
  onOk(): void;
}

export function OkCancelFooter({ okDisabled, onCancel, onOk }: OkCancelFooterProps) {
  return (
    <DialogFooter>
      <DialogButton onClick={onCancel}>Cancel</DialogButton>
      <DialogButton primary disabled={okDisabled} onClick={onOk}>
        OK
      </DialogButton>
    </DialogFooter>
  );
}

/** Footer of dialogs that apply every change immediately. */
export function CloseFooter({ onClose }: { onClose(): void }) {
  return (
    <DialogFooter>
      <DialogButton onClick={onClose}>Close</DialogButton>
    </DialogFooter>
  );
}
