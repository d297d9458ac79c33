import { X } from 'lucide-react';
import { Dialog as Base } from 'radix-ui';
import { type ComponentProps, type MouseEvent, useCallback, useRef } from 'react';
import { cn } from '../cn';

export const Dialog = Base.Root;
export const DialogTrigger = Base.Trigger;
export const DialogClose = Base.Close;

function DialogOverlay({ className, ...rest }: ComponentProps<typeof Base.Overlay>) {
  return (
    <Base.Overlay
      data-slot="dialog-overlay"
      className={cn('scrim fade fixed inset-0 z-120', className)}
      {...rest}
    />
  );
}

/** Time in ms within which two clicks count as a double-click on most systems. */
const DOUBLE_CLICK_MS = 500;

/**
 * Returns handlers that ignore the second half of a double-click whose first half has opened the dialog. It
 * would otherwise hit something in the dialog, or close it.
 */
function useStrayClicks() {
  const openedAt = useRef(0);
  const isUsed = useRef(false);
  const ignoreStray = (event: MouseEvent) => {
    if (event.detail < 2) isUsed.current = true;
    if (isUsed.current) return;
    event.preventDefault();
    event.stopPropagation();
  };
  return {
    opened: () => {
      openedAt.current = performance.now();
      isUsed.current = false;
    },
    isStrayOutside: () => performance.now() - openedAt.current < DOUBLE_CLICK_MS,
    handlers: { onClickCapture: ignoreStray, onDoubleClickCapture: ignoreStray },
  };
}

function topmostDialog(): HTMLElement | undefined {
  return [...document.querySelectorAll<HTMLElement>('[data-slot=dialog-content][data-state=open]')].at(-1);
}

export interface DialogContentProps extends ComponentProps<typeof Base.Content> {
  readonly showCloseButton?: boolean;
  readonly overlayClassName?: string;
}

export function DialogContent({
  className,
  children,
  showCloseButton = true,
  overlayClassName,
  onInteractOutside,
  onOpenAutoFocus,
  onCloseAutoFocus,
  ...rest
}: DialogContentProps) {
  // Most dialogs are opened by a store, so no trigger can take the focus back.
  const focusedBefore = useRef<Element | null>(null);
  // Called before a field in the dialog can take the focus.
  const noteFocus = useCallback((content: HTMLElement | null) => {
    if (!content) return;
    // A menu that opened this dialog no longer exists when the dialog closes, so its button gets the focus.
    const menu = document.activeElement?.closest('[role="menu"]');
    const button = menu && document.getElementById(menu.getAttribute('aria-labelledby') ?? '');
    focusedBefore.current = button ?? document.activeElement;
  }, []);
  const strayClicks = useStrayClicks();
  return (
    <Base.Portal data-slot="dialog-portal">
      <DialogOverlay className={overlayClassName} />
      <Base.Content
        ref={noteFocus}
        data-slot="dialog-content"
        className={cn(
          'pop fixed inset-0 z-130 m-auto grid h-fit max-h-[calc(100dvh-2rem)] w-full max-w-[calc(100%-2rem)] gap-4',
          'overflow-y-auto rounded-xl bg-raised p-6 text-ink shadow-lg sm:max-w-lg',
          // Keeps focused fields above the footer.
          'has-data-[slot=dialog-footer]:scroll-pb-16',
          className,
        )}
        onInteractOutside={(event) => {
          // Toasts are outside of every dialog, but clicking one must not close the dialog.
          const isOnToast = event.target instanceof Element && event.target.closest('[data-sonner-toaster]');
          if (isOnToast || strayClicks.isStrayOutside()) event.preventDefault();
          onInteractOutside?.(event);
        }}
        {...strayClicks.handlers}
        onOpenAutoFocus={(event) => {
          strayClicks.opened();
          onOpenAutoFocus?.(event);
        }}
        onCloseAutoFocus={(event) => {
          onCloseAutoFocus?.(event);
          if (event.defaultPrevented) return;
          const { current } = focusedBefore;
          if (current instanceof HTMLElement && current.isConnected) {
            event.preventDefault();
            current.focus();
          }
          // The element may have been disabled or removed, even before this dialog opened. Without the focus in the
          // dialog below, Tab would move through the page behind it.
          const dialogBelow = topmostDialog();
          if (!dialogBelow || dialogBelow.contains(document.activeElement)) return;
          event.preventDefault();
          dialogBelow.focus();
        }}
        {...rest}
      >
        {children}
        {showCloseButton && (
          <Base.Close
            data-slot="dialog-close"
            aria-label="Close"
            className="absolute top-4 right-4 flex size-8 items-center justify-center rounded-md text-ink-3 transition-colors hover:bg-hover hover:text-ink active:bg-pressed"
          >
            <X className="size-4" />
          </Base.Close>
        )}
      </Base.Content>
    </Base.Portal>
  );
}

export function DialogHeader({ className, ...rest }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="dialog-header"
      className={cn('flex flex-col gap-2 text-center sm:text-left', className)}
      {...rest}
    />
  );
}

/**
 * Shows the buttons of a dialog, which stay in view when the dialog has to scroll in a small window. The
 * negative margins cover the padding of `DialogContent`.
 */
export function DialogFooter({ className, ...rest }: ComponentProps<'div'>) {
  return (
    <div
      data-slot="dialog-footer"
      className={cn(
        'sticky -bottom-6 -mx-6 -mt-3 -mb-6 flex flex-col-reverse gap-2 bg-raised px-6 pt-3 pb-6',
        'sm:flex-row sm:justify-end',
        className,
      )}
      {...rest}
    />
  );
}

export function DialogTitle({ className, ...rest }: ComponentProps<typeof Base.Title>) {
  return <Base.Title data-slot="dialog-title" className={cn('font-medium text-xl', className)} {...rest} />;
}

export function DialogDescription({ className, ...rest }: ComponentProps<typeof Base.Description>) {
  return (
    <Base.Description
      data-slot="dialog-description"
      className={cn('text-[13.5px] text-ink-2', className)}
      {...rest}
    />
  );
}
