import { Dialog, DialogDescription } from '../../../kit/dialogs/Dialog';
import { type ConfirmProps, useConfirming } from '../../../kit/dialogs/useConfirming';
import { ArchicadDialog, DialogButton, DialogFooter, DialogTitleBar } from './dialogKit';

/**
 * Dialog that asks for confirmation. It stays open and can't be cancelled while the confirmed action runs.
 */
export function ConfirmDialog({
  open,
  onOpenChange,
  title,
  description,
  confirmLabel = 'OK',
  destructive = false,
  onConfirm,
}: ConfirmProps) {
  const { busy, confirm, changeOpen } = useConfirming({ onOpenChange, onConfirm });
  return (
    <Dialog open={open} onOpenChange={changeOpen}>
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
          <DialogButton primary={!destructive} destructive={destructive} disabled={busy} onClick={confirm}>
            {confirmLabel}
          </DialogButton>
        </DialogFooter>
      </ArchicadDialog>
    </Dialog>
  );
}
