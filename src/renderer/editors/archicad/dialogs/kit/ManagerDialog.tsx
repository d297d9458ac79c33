import type { ReactNode } from 'react';
import { CloseFooter } from '../../chrome/dialogKit';
import { useArchicad } from '../../editorContext';
import { ProjectDialog, type ProjectDialogProps, useDiscardQuestion } from './ProjectDialog';

export interface ManagerDialogProps extends Omit<ProjectDialogProps, 'onLeave'> {
  /** Whether closing the dialog would lose typed text. */
  readonly hasUnsent: boolean;
  readonly isSending: boolean;
  readonly children: ReactNode;
}

/** Dialog that sends every change immediately, as a step of its own. */
export function ManagerDialog({ hasUnsent, isSending, children, ...rest }: ManagerDialogProps) {
  const { closeDialog } = useArchicad().store.getState();
  const confirmDiscard = useDiscardQuestion(hasUnsent);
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
