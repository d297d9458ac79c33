import { useState } from 'react';
import { useRevit } from '../editorContext';
import type { RevitDialog, RevitDialogProps } from '../editorTypes';
import { RevitPromptDialog } from './RevitPromptDialog';
import { RevitSheetConfirm } from './RevitSheetConfirm';

/** Shows the first dialog of the queue over the view. */
export function OpenDialogs() {
  const open = useRevit(({ dialogs }) => dialogs[0]);
  const closeDialog = useRevit((state) => state.closeDialog);
  // Keeps the last dialog while it fades out.
  const [{ dialog, count }, setShown] = useState({ dialog: open, count: 0 });
  if (open && open !== dialog) setShown({ dialog: open, count: count + 1 });
  if (!dialog) return null;
  return <Shown key={count} dialog={dialog} isOpen={open === dialog} onClose={() => closeDialog(dialog)} />;
}

function Shown({ dialog, isOpen, onClose }: RevitDialogProps & { readonly dialog: RevitDialog }) {
  if (dialog.kind === 'own') return <dialog.Dialog isOpen={isOpen} onClose={onClose} />;
  // Questions close without fading, so that the user can continue at once.
  if (!isOpen) return null;
  return dialog.kind === 'prompt' ? (
    <RevitPromptDialog prompt={dialog} onClose={onClose} />
  ) : (
    <RevitSheetConfirm question={dialog} />
  );
}
