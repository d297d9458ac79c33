import { GlassButton } from '../controls/GlassButton';
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from './Dialog';
import { type ConfirmProps, useConfirming } from './useConfirming';

export interface ConfirmActionDialogProps extends ConfirmProps {
  /** Called when the dialog has closed. Can prevent that the element focused before gets the focus back. */
  readonly onCloseAutoFocus?: (event: Event) => void;
}

export function ConfirmActionDialog({
  open,
  onOpenChange,
  title,
  description,
  confirmLabel = 'Confirm',
  destructive = false,
  onConfirm,
  onCloseAutoFocus,
}: ConfirmActionDialogProps) {
  const { busy, confirm, changeOpen } = useConfirming({ onOpenChange, onConfirm });
  return (
    <Dialog open={open} onOpenChange={changeOpen}>
      <DialogContent
        showCloseButton={false}
        // Also dims a dialog below this one.
        overlayClassName="z-130"
        className="sm:max-w-[420px]"
        onCloseAutoFocus={onCloseAutoFocus}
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
            onClick={confirm}
            data-user-only
          >
            {confirmLabel}
          </GlassButton>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
