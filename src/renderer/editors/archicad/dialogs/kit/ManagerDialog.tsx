import type { ReactNode } from 'react';
import { CloseFooter } from '../../chrome/dialogKit';
import { useArchicad } from '../../editorContext';
import { ProjectDialog, type ProjectDialogProps, useDiscardQuestion } from './ProjectDialog';

export interface ManagerDialogProps extends Omit<ProjectDialogProps, 'onLeave'> {
  /** Something was typed in it that has not been applied. */
  readonly isChanged: boolean;
  readonly isSending: boolean;
  readonly children: ReactNode;
}

/** What is done in it goes to Archicad at once, each thing as a step of its own. */
export function ManagerDialog({ isChanged, isSending, children, ...rest }: ManagerDialogProps) {
  const { closeDialog } = useArchicad().store.getState();
  // What is on its way can't be called back.
  const askFirst = useDiscardQuestion(isChanged && !isSending);
  const leave = () => askFirst(closeDialog);
  return (
    <ProjectDialog {...rest} onLeave={leave}>
      <div inert={isSending} className="min-h-0 overflow-y-auto">
        {children}
      </div>
      <CloseFooter onClose={leave} />
    </ProjectDialog>
  );
}
