import { type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from './Dialog';
import { GlassButton } from './GlassButton';

export interface ConfirmActionDialogProps {
  readonly open: boolean;
  onOpenChange(open: boolean): void;
  readonly title: ReactNode;
  readonly description?: ReactNode;
  readonly confirmLabel?: string;
  readonly destructive?: boolean;
  /** Reports its own failures. When it throws, the dialog stays open for another try. */
  onConfirm(): void | Promise<void>;
}

export function ConfirmActionDialog({
  open,
  onOpenChange,
  title,
  description,
  confirmLabel = 'Confirm',
  destructive = false,
  onConfirm,
}: ConfirmActionDialogProps) {
  const [busy, setBusy] = useState(false);

  async function confirm(button: HTMLElement) {
    setBusy(true);
    try {
      await onConfirm();
      onOpenChange(false);
    } catch {
      // Told to the user by the action itself. While it was disabled, the button could not keep the focus.
      flushSync(() => setBusy(false));
      button.focus();
    } finally {
      setBusy(false);
    }
  }

  return (
    <Dialog open={open} onOpenChange={(next) => !busy && onOpenChange(next)}>
      <DialogContent
        showCloseButton={false}
        // Dims a dialog that it stands above.
        overlayClassName="z-130"
        className="sm:max-w-[420px]"
        {...(description ? {} : { 'aria-describedby': undefined })}
      >
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          {description && <DialogDescription>{description}</DialogDescription>}
        </DialogHeader>
        <DialogFooter>
          <GlassButton size="sm" disabled={busy} onClick={() => onOpenChange(false)}>
            Cancel
          </GlassButton>
          <GlassButton
            size="sm"
            variant={destructive ? 'destructive' : 'primary'}
            className="min-w-24"
            busy={busy}
            onClick={(event) => void confirm(event.currentTarget)}
          >
            {confirmLabel}
          </GlassButton>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
