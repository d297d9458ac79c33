import { type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';
import { Dialog, DialogDescription } from '../../../kit/Dialog';
import { ArchicadDialog, DialogButton, DialogFooter, DialogTitleBar } from './dialogKit';

export interface ConfirmDialogProps {
  readonly open: boolean;
  onOpenChange(open: boolean): void;
  readonly title: ReactNode;
  readonly description?: ReactNode;
  readonly confirmLabel?: string;
  readonly destructive?: boolean;
  /** Reports its own failures. When it throws, the dialog stays open for another try. */
  onConfirm(): void | Promise<void>;
}

/** Stays open, and can't be left, until what it asked about is done. */
export function ConfirmDialog({
  open,
  onOpenChange,
  title,
  description,
  confirmLabel = 'OK',
  destructive = false,
  onConfirm,
}: ConfirmDialogProps) {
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
      <ArchicadDialog
        className="sm:max-w-[420px]"
        {...(description ? {} : { 'aria-describedby': undefined })}
      >
        <DialogTitleBar title={title} />
        {description && (
          <DialogDescription className="selectable px-3 py-3.5 text-(--ac-text) text-sm">
            {description}
          </DialogDescription>
        )}
        <DialogFooter>
          <DialogButton disabled={busy} onClick={() => onOpenChange(false)}>
            Cancel
          </DialogButton>
          <DialogButton
            primary={!destructive}
            destructive={destructive}
            disabled={busy}
            onClick={(event) => void confirm(event.currentTarget)}
          >
            {confirmLabel}
          </DialogButton>
        </DialogFooter>
      </ArchicadDialog>
    </Dialog>
  );
}
