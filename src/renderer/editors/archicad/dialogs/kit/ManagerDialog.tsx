import type { ReactNode } from 'react';
import { CloseFooter } from '../../chrome/dialogKit';
import { useArchicad } from '../../editorContext';
import { ProjectDialog, type ProjectDialogProps, useDiscardQuestion } from './ProjectDialog';

export interface ManagerDialogProps extends Omit<ProjectDialogProps, 'onLeave'> {
  /** Whether there is typed text that has not been sent. */
  readonly hasUnsent: boolean;
  readonly isSending: boolean;
  readonly children: ReactNode;
}

/** Dialog that sends every change immediately, as a step of its own. */
export function ManagerDialog({ hasUnsent, isSending, children, ...rest }: ManagerDialogProps) {
  const { closeDialog } = useArchicad().store.getState();
  // An edit that has been sent can't be cancelled, so there is nothing to discard.
  const confirmDiscard = useDiscardQuestion(hasUnsent && !isSending);
  const leave = () => confirmDiscard(closeDialog);
  return (
    <ProjectDialog {...rest} onLeave={leave}>
      <div inert={isSending} className="min-h-0 overflow-y-auto">
        {children}
      </div>
      <CloseFooter onClose={leave} />
    </ProjectDialog>
  );
}
