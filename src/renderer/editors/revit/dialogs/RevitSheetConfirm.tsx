import { useRef } from 'react';
import { GlassButton } from '../../../kit/controls/GlassButton';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../../kit/dialogs/Dialog';
import type { RevitSheetQuestion } from '../editorTypes';

/** Asks for confirmation before an annotation is added to a view on a sheet, where it will be printed. */
export function RevitSheetConfirm({ question }: { readonly question: RevitSheetQuestion }) {
  const { sheet, label, viewName, resolve } = question;
  const goOn = useRef<HTMLButtonElement>(null);
  const name = sheet.name ? `${sheet.number} - ${sheet.name}` : sheet.number;
  return (
    <Dialog open onOpenChange={(open) => !open && resolve(false)}>
      <DialogContent
        role="alertdialog"
        showCloseButton={false}
        className="sm:max-w-md"
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          // Deferred: the press on the plan that opened the dialog would take the focus away again.
          setTimeout(() => goOn.current?.focus());
        }}
      >
        <DialogHeader>
          <DialogTitle>Annotate a view on a sheet</DialogTitle>
          <DialogDescription>
            This view is on sheet {name}; the annotation will print there. Continue?
          </DialogDescription>
          <p className="text-ink-3 text-sm">
            {label} in {viewName}. You are asked once per view.
          </p>
        </DialogHeader>
        <DialogFooter>
          <GlassButton size="sm" onClick={() => resolve(false)}>
            Cancel
          </GlassButton>
          <GlassButton ref={goOn} size="sm" variant="primary" onClick={() => resolve(true)}>
            Continue
          </GlassButton>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
